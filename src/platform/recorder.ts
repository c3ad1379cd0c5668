import type { PickedFile } from './media'

const sampleRate = 44100

export interface Recording {
  /** Ends the recording. Without this call, it ends automatically at the maximum length. */
  stop(): void
  /** The MP3 file, which is ready shortly after the end of the recording. */
  file: Promise<PickedFile>
}

/** Whether recording failed because the member does not allow access to the microphone. */
export const isMicrophoneRefused = (failure: unknown) =>
  ['NotAllowedError', 'SecurityError'].includes((failure as Error).name)

async function toMp3(recorded: Blob): Promise<PickedFile> {
  const audioContext = new OfflineAudioContext(1, 1, sampleRate)
  const audio = await audioContext.decodeAudioData(await recorded.arrayBuffer())
  const samples = audio.getChannelData(0)
  const worker = new Worker(new URL('./mp3.worker.ts', import.meta.url), { type: 'module' })
  try {
    const mp3 = await new Promise<Blob>((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = reject
      worker.postMessage({ samples, sampleRate })
    })
    const file = new File([mp3], `recording-${Date.now()}.mp3`, { type: 'audio/mpeg' })
    return { file, url: URL.createObjectURL(file) }
  } finally {
    worker.terminate()
  }
}

/**
 * Starts an MP3 recording from the microphone, of at most `maximumSeconds`. Rejects if there is no
 * microphone or access is refused.
 */
export async function startRecording(maximumSeconds: number): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  // Web views cannot record MP3, so record in their own format, in good quality, and convert it
  // afterwards.
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: 256000 })
  function stop() {
    if (recorder.state !== 'inactive') recorder.stop()
  }
  const timer = setTimeout(stop, maximumSeconds * 1000)
  const recorded = new Promise<Blob>((resolve, reject) => {
    const parts: Blob[] = []
    recorder.ondataavailable = ({ data }) => parts.push(data)
    recorder.onerror = reject
    recorder.onstop = () => {
      clearTimeout(timer)
      stream.getTracks().forEach(track => track.stop())
      resolve(new Blob(parts, { type: recorder.mimeType }))
    }
  })
  recorder.start()
  return { stop, file: recorded.then(toMp3) }
}
