import { beforeAll, expect, test, vi } from 'vitest'

const request = vi.fn()
vi.mock('@capacitor/core', () => ({ CapacitorHttp: { request } }))
const post = { method: 'POST', url: 'https://kalvo.example/a', headers: {} } as const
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

test('if Android throws an error because a response is just a large number, the app still gets the number', async () => {
  request.mockRejectedValueOnce(new Error('For input string: "1798656259948"'))
  expect(await http.send(post)).toEqual({ status: 200, text: '1798656259948' })
  request.mockRejectedValueOnce(new Error('timeout'))
  expect(await http.send(post)).toBeUndefined()
})

test('an uploaded file name reaches Android as UTF-8 bytes, with its quotes encoded', async () => {
  request.mockResolvedValueOnce({ status: 200, data: '' })
  const body = new FormData()
  body.append('file', new File([], '规格"书.pdf'))
  await http.send({ ...post, body })
  const { fileName } = request.mock.lastCall![0].data[0]
  expect(Buffer.from(fileName, 'latin1').toString()).toBe('规格%22书.pdf')
})
