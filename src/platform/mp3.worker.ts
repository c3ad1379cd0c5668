import { createMp3Encoder } from 'wasm-media-encoders'

/** Encodes mono samples as an MP3 file, in a worker so that the app stays responsive. */
self.onmessage = async ({
  data: { samples, sampleRate },
}: MessageEvent<{ samples: Float32Array; sampleRate: number }>) => {
  const encoder = await createMp3Encoder()
  encoder.configure({ channels: 1, sampleRate, bitrate: 128 })
  // The returned buffer belongs to the encoder, so it must be copied.
  const parts: Uint8Array<ArrayBuffer>[] = []
  for (let start = 0; start < samples.length; start += sampleRate) {
    const second = samples.subarray(start, start + sampleRate)
    parts.push(new Uint8Array(encoder.encode([second])))
  }
  parts.push(new Uint8Array(encoder.finalize()))
  postMessage(new Blob(parts, { type: 'audio/mpeg' }))
}
