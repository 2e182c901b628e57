const PAUSE = 1_000

/** For code that the app can't do without: when the network fails just then, it is fetched again until it comes. */
export const retryImport = <T>(fetch: () => Promise<T>): Promise<T> =>
  fetch().catch(async (error) => {
    console.warn(error)
    await new Promise((done) => setTimeout(done, PAUSE))
    return retryImport(fetch)
  })
