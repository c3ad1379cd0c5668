import type { DiyPage } from '../../src/api/diy'

/** Designs of decorated pages, by the page's name; each file beside this one adds its own. */
export const designs: Record<string, Partial<DiyPage>> = {}
