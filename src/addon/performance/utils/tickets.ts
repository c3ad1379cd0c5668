import type { ShowOrderFacts } from '../api'

const wordsFor = (words: Record<string, string>) => (type?: number | string) =>
  words[String(type)] ?? ''
export const sourceText = wordsFor({ 0: '票档', 1: '选座' })
export const issuanceText = wordsFor({ 1: '纸质票', 2: '电子票', 3: '现场付票' })

export const noPoster = '/static/performance/poster.png'

export function vouchersOf(facts?: ShowOrderFacts) {
  const pictures = facts?.orderPromiseInfo?.promiseJson?.promiseMsg
  return Array.isArray(pictures) ? pictures : []
}
