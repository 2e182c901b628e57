import { beforeAll, expect, test, vi } from 'vitest'

const request = vi.fn()
vi.mock('@capacitor/core', () => ({ CapacitorHttp: { request } }))
const ask = { method: 'POST', url: 'https://kalvo.example/a', headers: {} } as const
let http: typeof import('./http').http

beforeAll(async () => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, getPlatform: () => 'android' })
  vi.stubGlobal(
    'FileReader',
    class {
      onload = () => {}
      readAsDataURL = () => this.onload()
    },
  )
  ;({ http } = await import('./http'))
})

test("a time gets through Android's shell, which can't count so far", async () => {
  request.mockRejectedValueOnce(new Error('For input string: "1798656259948"'))
  expect(await http.send(ask)).toEqual({ status: 200, text: '1798656259948' })
  request.mockRejectedValueOnce(new Error('timeout'))
  expect(await http.send(ask)).toBeUndefined()
})

test("and so does a file's name, of which it sends half of each character", async () => {
  request.mockResolvedValueOnce({ status: 200, data: '' })
  const body = new FormData()
  body.append('file', new File([], '规格"书.pdf'))
  await http.send({ ...ask, body })
  const { fileName } = request.mock.lastCall![0].data[0]
  expect(Buffer.from(fileName, 'latin1').toString()).toBe('规格%22书.pdf')
})
