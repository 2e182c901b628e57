// The little of a page that plain modules touch when they are loaded outside of one.
globalThis.navigator ??= { userAgent: '' } as Navigator
Object.assign(globalThis, {
  window: globalThis,
  location: new URL('http://localhost/'),
  requestAnimationFrame: (run: () => void) => setTimeout(run),
})
