import type { DiyPage } from '../../src/api/diy'
import type { TabbarDesign } from '../../src/api/site'

/**
 * Layouts of custom pages, by page name. The other files in this folder add their layouts here.
 */
export const designs: Record<string, Partial<DiyPage>> = {}
/** Tab bars of single areas. */
export const tabbars: TabbarDesign[] = []

/** Completes a layout with the other fields that the server sends. */
export const toDiyPage = (design?: Partial<DiyPage>): DiyPage => ({
  id: 0,
  title: '',
  mode: 'diy',
  value: '',
  share: '',
  page: '',
  ...design,
})
