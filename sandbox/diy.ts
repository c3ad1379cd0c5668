import type { DiyPage } from '../src/api/diy'
import { api, ok, params } from './core'

/** Designs of decorated pages, by the page's name. */
export const designs: Record<string, Partial<DiyPage>> = {}

api.get('/diy/diy', async c => {
  const { name, id } = await params(c)
  const design = designs[name] ?? Object.values(designs).find(one => String(one.id) === id)
  return ok(c, { id: 0, title: '', mode: 'diy', value: '', share: '', page: '', ...design })
})
