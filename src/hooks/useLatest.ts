/**
 * Returns a wrapper for requests of which only the latest one counts. Once a newer request has
 * started, earlier requests resolve with undefined, even if they fail. After `cancel`, the latest
 * request also resolves with undefined.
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
