/**
 * Returns a wrapper for requests that replace each other. Only the latest one counts: earlier ones
 * resolve with undefined, even if they fail. `cancel` does the same to the latest one.
 */
export function useLatest() {
  let latestRequest = 0
  async function latest<T>(request: Promise<T>): Promise<T | undefined> {
    const ownRequest = ++latestRequest
    try {
      const reply = await request
      return ownRequest === latestRequest ? reply : undefined
    } catch (failure) {
      if (ownRequest === latestRequest) throw failure
    }
  }
  latest.cancel = () => {
    latestRequest++
  }
  return latest
}
