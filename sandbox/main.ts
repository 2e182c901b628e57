/*
 * Starts the sandbox server on PORT or else 8080, then prints its addresses, or reports why the
 * start failed and exits with code 1.
 */
import { startSandbox } from './server'

const port = Number(process.env.PORT ?? 8080)
const sandbox = await startSandbox({ port, dev: process.argv.includes('--dev'), pushes: true }).catch((error) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${port} is in use. Choose another one: PORT=8123 npm start` : error)
  process.exit(1)
})

console.log(`
  The app:     ${sandbox.address}
  Test users:  ${sandbox.address}/sandbox  (open the app as a buyer, a seller …)

  Verification codes and test transfers appear here.
`)
