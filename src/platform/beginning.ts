/** Truncates a text without cutting an emoji in half, which would show as a question mark. */
export const truncateText = (text: string, length: number) =>
  text.slice(0, length).replace(/\p{Cs}$/u, '')
