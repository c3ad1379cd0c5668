import type { DiyPage } from '../../src/api/diy'
import type { TabbarDesign } from '../../src/api/site'

/** Designs of decorated pages, by the page's name; each file beside this one adds its own. */
export const designs: Record<string, Partial<DiyPage>> = {}
/** The bottom bars of areas. */
export const tabbars: TabbarDesign[] = []
