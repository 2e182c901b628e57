/*
 * Answers questions about parts with replies built from the marketplace's goods and a small table
 * of facts. `aboutPart` settles which part is meant, then lets the words of the question choose
 * between three replies: replacements, prices and stock, or a description. Descriptions and
 * replacements come from `known`, prices from the offers that `aboutPart` has filtered and sorted.
 * A reply starts with a tool call, but its text is already complete and doesn't depend on the
 * result of that call.
 */
import type { Goods, Market } from '../world/market'
import { parseTable } from '../world/sellers'
import type { Reply } from './scripted_answers'

type Part = Market['parts'][number]

/**
 * Facts about common parts. Columns: start of the part number, description, Chinese replacements (part number, brand,
 * advice). "GD32F103*" ends like the part that is replaced: for STM32F103C8T6, it means GD32F103C8T6.
 */
const KNOWN = parseTable(`
LM358 | 双路通用运放，3 – 32V 单电源，增益带宽 0.7 MHz | LM358M/TR,华冠半导体,参数相同，直接换 ; SGM358YS8G,圣邦微,供电最高 5.5V
LM324 | 四路通用运放，3 – 32V 单电源 | LM324M/TR,华冠半导体,参数相同，直接换
LM393 | 双路比较器，集电极开路输出 | LM393M/TR,华冠半导体,参数相同，直接换
LM339 | 四路比较器，集电极开路输出 | LM339M/TR,华冠半导体,参数相同，直接换
OP07 | 低失调运放，失调电压 60 µV |
NE555 | 定时器，4.5 – 16V 供电，输出 200 mA | NE555M/TR,华冠半导体,参数相同，直接换
AMS1117 | 1A 线性稳压器，压差约 1.1V | AMS1117-3.3,友台半导体,引脚相同，直接换
LM7805 | 5V 线性稳压器，最大 1A | CJ7805,长晶科技,引脚相同，直接换
TL431 | 可调基准，2.5 – 36V | CJ431,长晶科技,核对 1、2 脚顺序
LM2596 | 3A 降压芯片，输入最高 40V，150 kHz | XL2596S-5.0,芯龙半导体,引脚相同，直接换
TPS5430 | 3A 降压芯片，输入最高 36V，500 kHz | SCT2433STER,芯洲科技,要改分压电阻
TPS54331 | 3A 降压芯片，输入最高 28V，570 kHz |
TP4056 | 单节锂电池充电芯片，最大 1A |
MAX3232 | 双路 RS-232 收发器，3 – 5.5V | SIT3232E,芯力特,引脚相同，直接换
MAX485 | RS-485 半双工收发器，5V | TP8485E-SR,思瑞浦,3.3V 也能用
SP3485 | RS-485 半双工收发器，3.3V | SIT3485ESA,芯力特,引脚相同，直接换
TJA1050 | CAN 收发器，最高 1 Mbit/s | SIT1050T,芯力特,引脚相同，直接换
CP2102 | USB 转串口芯片 | CH340G,沁恒,封装不同，要改板
CH340 | USB 转串口芯片，最高 2 Mbit/s |
W25Q64 | 64 Mbit 的 SPI 闪存 | GD25Q64CSIG,兆易创新,设备 ID 不同
W25Q128 | 128 Mbit 的 SPI 闪存 | GD25Q128CSIG,兆易创新,设备 ID 不同
AT24C02 | 2 Kbit 的 I²C 存储器 | FM24C02,复旦微电子,引脚相同，直接换
AT24C256 | 256 Kbit 的 I²C 存储器 | FM24C256,复旦微电子,引脚相同，直接换
SN74HC595 | 8 位移位寄存器，串行转并行 | AiP74HC595,中微爱芯,引脚相同，直接换
SN74HC245 | 8 路双向总线驱动器 | AiP74HC245,中微爱芯,引脚相同，直接换
ULN2003 | 7 路达林顿驱动，每路 500 mA |
STM32F103 | Cortex-M3 单片机，最高 72 MHz | GD32F103*,兆易创新,重新校准延时 ; APM32F103*,极海,更新器件包
STM32F407 | Cortex-M4 单片机，最高 168 MHz | GD32F407*,兆易创新,重新校准延时
STM32G030 | Cortex-M0+ 单片机，最高 64 MHz |
GD32F103 | Cortex-M3 单片机，最高 108 MHz |
ATMEGA328P | 8 位单片机，32 KB 闪存，最高 20 MHz |
ESP32-WROOM-32E | Wi-Fi 与蓝牙模组，双核 240 MHz，板载天线 |
ESP8266 | 2.4 GHz Wi-Fi 模组 |
DS18B20 | 单总线温度传感器，±0.5 ℃ | GX18B20,中科银河芯,协议相同，直接换
SHT30 | 温湿度传感器，±3% RH、±0.3 ℃ | GXHT30,中科银河芯,协议相同，直接换
MPU-6050 | 六轴运动传感器，I²C 接口 |
AO3400 | N 沟道 MOS 管，30V、5.7A | CJ3400,长晶科技,引脚相同，直接换
SI2302 | N 沟道 MOS 管，20V、2.9A | CJ2302,长晶科技,引脚相同，直接换
IRF540N | N 沟道 MOS 管，100V、33A |
SS34 | 肖特基二极管，40V、3A |
1N4148 | 开关二极管，100V、150 mA |
1N4007 | 整流二极管，1000V、1A |
`)

/**
 * Tested against a brand without anchors, so a fragment is enough: 创新 matches 兆易创新. For a brand
 * that matches, the replies don't suggest asking for a Chinese replacement.
 */
const AT_HOME = /创新|宏晶|微盟|拓微|圣邦|沁恒|晶导微|长电|君耀|顺络|乐鑫|安信可|长江|松乐|扬兴/

/** Matches a part number or the start of one: a word with letters and digits. */
const PART_NUMBER = /(?=[\w.+/-]*\d)(?=[\w.+/-]*[a-z])[a-z\d][\w.+/-]{2,}/gi

/** Returns how many pieces of a part all stores together have on sale. */
export const stockOf = (goods: Goods[], code: string): number =>
  goods.reduce((sum, one) => sum + (one.code_goods === code && one.state_goods === 4 ? one.stock : 0), 0)

/**
 * Matches questions that name no part, such as 现在多少钱？ ("How much is it now?"). They refer to the part in the previous
 * answer.
 */
const REFERS_TO_LAST_PART =
  /^((它|这颗|这款|这个|现在|目前|最近|哪家|哪里|有没有|有货|有|没有|现货|库存|多少钱|什么价|价格|价钱|报价|行情|最?便宜|国产|替代料?|兼容|换成|参数|封装|引脚|数据?手册|型号|是什么|什么|怎么样|怎么|能|可以|买|卖|给我|看看|呢|吗|的|一下|多少|片|个|\d+)|[\s，。？！,.?!])+$/

/**
 * Prices are kept in 1/10,000 yuan. `toFixed` rounds to four decimals and `Number` drops trailing
 * zeros: 3900 becomes 0.3900 and then ¥0.39.
 */
const yuan = (price: number) => `¥${Number((price / 10_000).toFixed(4))}`

/**
 * Answers a question about a part with the real offers of the marketplace. Returns undefined if the question isn't
 * about a part that is sold there. `before`: part numbers of the previous answer, to which the question may refer.
 */
export function aboutPart(question: string, before: string[], { parts, goods, stores }: Market): Reply | undefined {
  // `match` gives null only if nothing looks like a part number, so a named but unknown part
  // doesn't fall back to `before`: XYZ9000 gets no answer instead of the price of the last part.
  const named = question.match(PART_NUMBER) ?? (REFERS_TO_LAST_PART.test(question) ? before : [])
  // Words are tried in their order, and each stands for the first listed part whose number starts
  // with it: w25q64 finds W25Q64JVSSIQ.
  const part = named.map((word) => parts.find(({ code }) => code.startsWith(word.toUpperCase()))).find(Boolean)
  if (!part) return undefined
  // Goods without prices are dropped first, because the sort and `pricesOf` read `prices[0]`.
  // `filter` makes a new array, so sorting leaves the order of the market's own list alone.
  const offers = goods
    .filter(({ code_goods, state_goods, prices }) => code_goods === part.code && state_goods === 4 && prices.length)
    .sort((a, b) => a.prices[0]!.price_cn - b.prices[0]!.price_cn)
  const nameOf = ({ id_company }: Goods) => stores.get(id_company)!.name
  const { code } = part

  // Has to come before the price test: 哪家有国产替代 contains words of both, and asks for replacements.
  if (/替|国产|兼容|换成/.test(question)) return substitutes(part, parts)
  if (/价|多少钱|现货|库存|有货|哪家|哪里|买|便宜|行情/.test(question))
    return {
      steps: [
        { tools: [['search_price', { code, brand: part.brand }]] },
        { say: pricesOf(part, offers, stockOf(goods, code), nameOf) },
      ],
      codes: [code],
      suggestions: [AT_HOME.test(part.brand) ? `${code} 是什么？` : `${code} 有没有国产替代？`],
      products: [productOf(part)],
    }
  return {
    steps: [
      { tools: [['search_product', { keywords: code }]] },
      {
        say: `**${code}**：${known(code).what || part.path[2]!.name_catelog}。品牌：${part.brand}，封装：${part.pack}。

下面的产品信息里有它的数据手册。`,
      },
    ],
    codes: [code],
    suggestions: [`${code} 现在哪家有现货？`, ...(AT_HOME.test(part.brand) ? [] : [`${code} 有没有国产替代？`])],
    products: [productOf(part)],
  }
}

function known(code: string) {
  // An unknown part yields empty strings, not undefined, so that callers can fall back with `||`
  // or show nothing.
  const [start = '', what = '', others = ''] = KNOWN.find(([start]) => code.startsWith(start!)) ?? []
  // The check for an empty column matters: splitting an empty string gives one empty entry, which
  // would appear as a replacement without a name. Only the ASCII comma separates cells, so advice
  // with a full-width comma, such as 参数相同，直接换, stays in one piece.
  const substitutes = others ? others.split(';').map((one) => one.trim().split(',')) : []
  // The star takes what follows the matched start: for STM32F407VGT6 the rest is VGT6, and
  // GD32F407* becomes GD32F407VGT6.
  return {
    what,
    substitutes: substitutes.map(([name = '', ...more]) => [name.replace('*', code.slice(start.length)), ...more]),
  }
}

const table = (rows: string[][]) => rows.map((cells) => `| ${cells.join(' | ')} |`).join('\n')

function substitutes(part: Part, parts: Part[]): Reply {
  const { code, brand, pack, path } = part
  const { what, substitutes } = known(code)
  // Compares the third category level by reference, so parts count as the same type only if they
  // share one category object.
  const others = parts.filter((other) => other.path[2] === path[2] && other !== part).slice(0, 4)
  const home = AT_HOME.test(brand)
    ? `**${code}** 本身就是国产料（${brand}）。`
    : `我没有查到 **${code}** 的国产替代料，不能随便推荐。`
  // Known replacements come first. Without them, the reply says whether the part is Chinese
  // itself, and adds similar parts if there are some.
  const say = substitutes.length
    ? `有。**${code}**（${what}）可以换成这些国产料：

| 型号 | 品牌 | 换料时注意 |
| --- | --- | --- |
${table(substitutes.map(([name, ...more]) => [`**${name}**`, ...more]))}

批量之前，请先用样品在您的板子上验证。`
    : others.length
      ? `${home}商城里的同类型号还有这些，参数和引脚需要您核对：

| 型号 | 品牌 | 封装 |
| --- | --- | --- |
${table(others.map((other) => [`**${other.code}**`, other.brand, other.pack]))}`
      : home
  // The part itself stays first, as `aboutPart` takes the first of the previous codes that it
  // finds. Replacements that the marketplace doesn't list are left out: an empty array in
  // `flatMap` adds nothing.
  return {
    steps: [{ tools: [['knowledge_search', { query: `${code} 国产替代 ${pack}` }]] }, { say }],
    codes: [code, ...substitutes.flatMap(([name = '']) => (parts.some((other) => other.code === name) ? name : []))],
    suggestions: [`${code} 现在哪家有现货？`],
  }
}

function pricesOf({ code }: Part, offers: Goods[], stock: number, nameOf: (one: Goods) => string): string {
  // Relies on the order from `aboutPart`: the first offer is the cheapest.
  const [best] = offers
  if (!best) return `商城里现在没有 **${code}** 的公开报价。您可以发布求购，让卖家来报价。`
  const rows = offers
    .slice(0, 4)
    .map((one) => [
      nameOf(one).replace('有限公司', ''),
      one.stock.toLocaleString('en-US'),
      yuan(one.prices[0]!.price_cn),
    ])
  // The totals cover more than the table, which stops at four rows. `stock` even includes goods on
  // sale without a price, which `offers` lacks.
  return `**${code}** 共有 ${stock.toLocaleString('en-US')} 片现货，${offers.length} 家公开报价。价格最低的是：

| 卖家 | 库存 | 单价 |
| --- | ---: | ---: |
${table(rows)}

${best.min_buy.toLocaleString('en-US')} 片起订，数量多时 ${yuan(best.prices.at(-1)!.price_cn)} 起。`
}

/**
 * The code is encoded for the address because part numbers can contain a slash: LM358M/TR becomes
 * LM358M%2FTR, one path segment.
 */
const productOf = ({ no, code, brand, pack, path }: Part) => ({
  product_number: code,
  manufacturer: brand,
  category: path[2]!.name_catelog,
  description: known(code).what,
  datasheet_url: `/resources/${encodeURIComponent(code)}.pdf`,
  photo_url: `/app/goods/${no}.png`,
  parameters: [{ parameter_text: '封装', value_text: pack }],
})
