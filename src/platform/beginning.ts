/** Never ends in half an emoji, which every screen shows as a question mark. */
export const beginningOf = (text: string, length: number) =>
  text.slice(0, length).replace(/\p{Cs}$/u, '')
