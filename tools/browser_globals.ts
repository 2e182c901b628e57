// Defines the few browser globals that the app's modules use while they load, so that tests can import them in Node.js.
globalThis.navigator ??= { userAgent: '' } as Navigator
Object.assign(globalThis, {
  window: globalThis,
  location: new URL('http://localhost/'),
  requestAnimationFrame: (run: () => void) => setTimeout(run),
})
