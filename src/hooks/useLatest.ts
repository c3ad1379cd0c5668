/**
 * Returns a wrapper for requests that replace each other. Only the newest one counts: older ones
 * resolve with undefined, even if they fail.
 */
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
