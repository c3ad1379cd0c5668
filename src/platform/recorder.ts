import type { PickedFile } from './media'

const sampleRate = 44100

export interface Recording {
  /** Ends by itself at the greatest length. */
  stop(): void
  /** The MP3 file, some moments after the end. */
  file: Promise<PickedFile>
}

/** Whether the microphone could not be had because the member does not allow it. */
export const isMicrophoneRefused = (failure: unknown) =>
  ['NotAllowedError', 'SecurityError'].includes((failure as Error).name)

async function toMp3(recorded: Blob): Promise<PickedFile> {
  const sound = await new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(
    await recorded.arrayBuffer(),
  )
  const samples = sound.getChannelData(0)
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

/** Begins to record the microphone as MP3, for so many seconds at most; rejects where there is none to be had. */
export async function startRecording(maximum: number): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  // Web views record no MP3: what they record well is turned into one.
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: 256000 })
  const stop = () => recorder.state === 'inactive' || recorder.stop()
  const timer = setTimeout(stop, maximum * 1000)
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
