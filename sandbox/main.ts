import { startSandbox } from './server'

const dev = process.argv.includes('--dev')
const sandbox = await startSandbox({ port: Number(process.env.PORT ?? 8080), dev })

console.log(`\n  Kalvo  ${sandbox.address}\n`)
for (const { as, user, password, good } of sandbox.world().people)
  if (as) console.log(`  ${`${sandbox.address}/?as=${as}`.padEnd(40)} ${user.uphone}  ${password}  ${good}`)
console.log()
