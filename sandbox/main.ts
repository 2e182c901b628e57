import { startSandbox } from './server'

const port = Number(process.env.PORT ?? 8080)
const sandbox = await startSandbox({ port, dev: process.argv.includes('--dev'), pushes: true }).catch((error) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${port} is taken. Choose another: PORT=8123 npm start` : error)
  process.exit(1)
})

console.log(`\n  Kalvo  ${sandbox.address}\n`)
for (const { as, user, password, good } of sandbox.world().people) {
  const address = `${sandbox.address}/?as=${as}`
  if (as) console.log(`  ${address.padEnd(40)} ${user.uphone!.padEnd(11)}  ${password.padEnd(9)}  ${good}`)
}
console.log('\n  也可以注册新用户：验证码和验证金会显示在这里')
console.log(`  支付密码：${sandbox.world().person('buyer').pay_password}\n`)
