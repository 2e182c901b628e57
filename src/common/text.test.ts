import { expect, test } from 'vitest'
import { file_type, obj_remove_empty, parseLargeArray, text_fuzzy, toUUID } from './text'

test('a word list written by hand is read in spite of missing quotes and extra commas', () => {
  expect(parseLargeArray('["a", "b" ,"",\n  "c",]')).toEqual(['a', 'b', 'c'])
  expect(parseLargeArray('[a,"b,c"]')).toEqual(['a', 'b', 'c'])
  expect(parseLargeArray(undefined)).toEqual([])
})

test('ids get hyphens, names are masked, file extensions are found, and empty fields are removed', () => {
  expect(toUUID('0123456789abcdef0123456789ABCDEF')).toBe('01234567-89ab-cdef-0123-456789ABCDEF')
  expect(() => toUUID('0123')).toThrow('必须是32位16进制字符串')
  expect(text_fuzzy('A123')).toBe('A***')
  expect(file_type('https://x.example/a.b/data.PDF?v=1.2')).toBe('pdf')
  expect(obj_remove_empty({ a: 0, b: 'x', c: '' })).toEqual({ b: 'x' })
})
