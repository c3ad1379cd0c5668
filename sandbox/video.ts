import { readFileSync } from 'node:fs'
import { server } from './answer'

/** A short video of the image host: a cup of tea. */
export const video = 'upload/video/tea.mp4'

server.get(`/${video}`, c => c.body(readFileSync('sandbox/tea.mp4'), 200, { 'content-type': 'video/mp4' }))
