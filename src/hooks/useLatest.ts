/** Only the reply to the newest request counts: an older one, and its failure, come back as undefined. */
export function useLatest() {
  let newest = 0
  return async <T>(request: Promise<T>): Promise<T | undefined> => {
    const turn = ++newest
    try {
      const reply = await request
      return turn === newest ? reply : undefined
    } catch (failure) {
      if (turn === newest) throw failure
    }
  }
}
