import { expect, test } from 'vitest'
import { escapeStringHTML, withoutEmoji } from './plain_text'

test.each([
  ['<p>您好</p>，<br/>现货', '您好，现货'],
  ['a &lt;b&gt; c', 'a  c'],
  ['<!-- 旧版 -->新版<a\nhref="x">看</a>', '新版看'],
  ['<font color="red">现货</font><br />充足', '现货充足'],
  ['电压<5V，电流>2A', '电压<5V，电流>2A'],
  ['Vin<Vout，Iout>2A', 'Vin<Vout，Iout>2A'],
  ['Vin<Vout 且 Iout>2A', 'Vin<Vout 且 Iout>2A'],
  ['a < b > c', 'a < b > c'],
  ['输入<b', '输入<b'],
  ['', ''],
  [undefined, undefined],
  [null, null],
])('without HTML tags, %j becomes %j', (text, plain) => expect(escapeStringHTML(text)).toBe(plain))

test.each([
  ['笑😀脸', '笑脸'],
  ['一家👨‍👩‍👧人', '一家人'],
  ['按1️⃣再按#⃣键', '按再按键'],
  ['❤️❤到货™', '到货'],
  ['①②→★', ''],
  ['©®〰〽', ''],
  ['4.7kΩ ±5%，≥3.3V，≤2A，√2≈1.41', '4.7kΩ ±5%，≥3.3V，≤2A，√2≈1.41'],
  ['10\u2126', '10\u2126'],
  ['STM32F103，“现货”（含税）3*5#', 'STM32F103，“现货”（含税）3*5#'],
])('without emoji, %j becomes %j', (text, plain) => expect(withoutEmoji(text)).toBe(plain))
