import { expect, test } from 'vitest'
import { createSSRApp, h } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { type Block, continueMarkdown, parseMarkdown } from './markdown'
import { renderTokens } from './render_tokens'

const draw = async (blocks: Block[]) => {
  const page = await renderToString(
    createSSRApp(() =>
      h(
        'main',
        blocks.flatMap(({ tokens }) => renderTokens(tokens)),
      ),
    ),
  )
  return page.slice('<main>'.length, -'</main>'.length)
}

test.each([
  [
    'bold text can end after Chinese punctuation',
    '**注意：**请看**LM358（双路）**',
    '<p><strong>注意：</strong>请看<strong>LM358（双路）</strong></p>',
  ],
  [
    'formulas get an element of their own',
    '$V_{out}$ 为 \\(5\\)',
    '<p><span data-formula="inline">V_{out}</span> 为 <span data-formula="inline">5</span></p>',
  ],
  ['prices are not formulas', '$5 到 $6，a$5$6', '<p>$5 到 $6，a$5$6</p>'],
  ['a formula can span several lines', '$$\nx\n= 5\n- 2\n$$', '<span data-formula="block">\nx\n= 5\n- 2\n</span>'],
  ['HTML is shown as text', '<img src=x onerror=alert(1)>', '<p>&lt;img src=x onerror=alert(1)&gt;</p>'],
  ['an unsafe link is shown as text', '[看](javascript:alert(1))', '<p>[看](javascript:alert(1))</p>'],
  [
    'a chart gets an element of its own',
    '```echarts\n{"a":"<b>"}\n```',
    '<div data-chart>{&quot;a&quot;:&quot;&lt;b&gt;&quot;}\n</div>',
  ],
])('%s', async (_, text, html) => expect(await draw(parseMarkdown(text))).toBe(html))

test.each(['\\[', '\\(', '\\[\n', '\\(\n', '$$\n', '$a', '*', '[', '![a](', '[cit', '<a ', '|a', '`', '> ', ' ', '- '])(
  'the parsing time grows linearly with the text: %j',
  (piece) => {
    const start = process.cpuUsage() // CPU time, because the clock also counts other processes
    const text = piece.repeat(100_000 / piece.length) + ']x\n\\)'
    parseMarkdown(text)
    continueMarkdown([], text)
    expect(process.cpuUsage(start).user).toBeLessThan(4_000_000)
  },
  60_000,
)

const ANSWER = `这是 TI 的 **LM358DR**，双路运放[citation:12]。

| 数量 | 含税单价 |
|:---|---:|
| 1,000 | **¥0.39** |

## 外围电路

输出电压由分压决定：

$$
V_{out} = 1.25 \\times (1 + R_2 / R_1)
$$

1. 主频更高，见 [数据手册](https://kalvo.example/lm358.pdf)
2. 用到 \`USB\` 时，用外部晶振

- 第一
- 第二

\`\`\`c
int **p = a | b;
\`\`\`

**注意：**先确认封装。`

test('a growing answer shows no markdown marks, keeps its finished blocks, and ends like a text parsed at once', async () => {
  let blocks: Block[] = []
  for (let end = 1; end <= ANSWER.length; end++) {
    const before = blocks
    blocks = continueMarkdown(blocks, ANSWER.slice(0, end))
    const words = (await draw(blocks)).replace(/<pre>[^]*<\/pre>|<[^>]*>/g, '')
    expect(words.replace(/\[citation:12\]/, '')).not.toMatch(/\*|\||`|#(?!39)|\[|\]|\$\$|---/)
    before.slice(0, -2).forEach((block, n) => expect(blocks[n]).toBe(block))
  }
  expect(await draw(blocks)).toBe(await draw(parseMarkdown(ANSWER)))
})
