import { startSandbox } from './server'

const port = Number(process.env.PORT ?? 8080)
const sandbox = await startSandbox({ port, dev: process.argv.includes('--dev'), pushes: true }).catch((error) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${port} is taken. Choose another: PORT=8123 npm start` : error)
  process.exit(1)
})

console.log(`
  Kalvo  ${sandbox.address}
  试用   ${sandbox.address}/sandbox  有哪些人可以登录，有哪些页面没有入口

  验证码和验证金都显示在这里
`)
