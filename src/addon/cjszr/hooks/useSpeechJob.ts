import { useJob } from '@/hooks/useJob'
import { listVoiceMerges, type SpeechTask } from '../api'

/**
 * Polls a speech until its audio is ready or its text is rejected. `onEnd` receives undefined if
 * the speech was deleted meanwhile.
 */
export const useSpeechJob = (onEnd: (speech?: SpeechTask) => unknown) =>
  useJob(
    async (id: number) => {
      const { data } = await listVoiceMerges({ silent: true })
      return { data: data.data.find(one => Number(one.id) === Number(id)) }
    },
    { isRunning: speech => !!speech && !speech._audio_url && Number(speech.shenhe) !== 3, onEnd },
  )
