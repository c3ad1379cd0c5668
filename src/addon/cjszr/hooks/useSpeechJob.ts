import { useJob } from '@/hooks/useJob'
import { isRejected, listVoiceMerges, type SpeechTask } from '../api'

const isGenerating = (speech?: SpeechTask) => !!speech && !speech._audio_url && !isRejected(speech)

/**
 * Polls a speech until its audio is ready or its text is rejected. `onEnd` receives undefined if
 * the speech was deleted meanwhile.
 */
export const useSpeechJob = (onEnd: (speech?: SpeechTask) => unknown) =>
  useJob(
    async (id: number) => {
      const { data: speeches } = await listVoiceMerges({ silent: true })
      return { data: speeches.data.find(speech => Number(speech.id) === Number(id)) }
    },
    { isRunning: isGenerating, onEnd },
  )
