import { Hono } from 'hono'
import { api, Refusal } from './core'
import { drawPicture } from './pictures'
import { map } from './map'
import { uploads } from './member'

// Every area's file adds its own answers.
import.meta.glob(['./*.ts', './designs/*.ts', '!./index.ts'], { eager: true })

const app = new Hono()
api.onError((error, c) => {
  if (error instanceof Refusal) return c.json({ code: error.code, msg: error.message, data: null })
  console.error(error)
  return c.text('Internal Server Error', 500)
})
app.route('/api', api)
app.route('/v3', map)

app.get('/', c => c.redirect('/wap/'))
app.get('/wap', c => c.redirect('/wap/'))
for (const [path, title] of [['consumer', '用户协议'], ['privcy-tovn', '隐私政策']]) {
  app.get(`/xieyi/${path}.html`, c =>
    c.html(`<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title><h1>${title}</h1><p>这是演示环境的${title}。</p>`))
}
app.get('/upload/file/*', c => {
  const file = uploads.files[c.req.path.slice(1)]
  return file ? c.body(file.stream(), 200, { 'content-type': file.type }) : c.notFound()
})
app.get('*', c => {
  const found = /\.(png|jpe?g|webp|gif)$/i.test(c.req.path) && drawPicture(c.req.path)
  return found ? c.body(found, 200, { 'content-type': 'image/png', 'cache-control': 'max-age=3600' }) : c.notFound()
})

export default app
export { resetSandbox } from './core'
