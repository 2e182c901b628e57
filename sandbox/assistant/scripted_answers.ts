/*
 * Holds the assistant's fixed answers as data, together with the step and reply types that
 * `aboutPart` builds its replies from. A question that matches an entry's `fits` gets the steps of
 * that entry in order; where they end with clarifying questions, `then` turns the user's answers
 * into the remaining steps. The lists of short answers keep just a question, a pattern and one
 * text, and `FALLBACK_REPLY` is left for questions that nothing fits. Answers name their sources
 * by key, and `DOCUMENTS` has the texts under those keys. The entries are shared constants, so
 * code that plays them must not change them.
 */
import type { ClarifyingQuestion, Product, Reference } from '../../src/assistant/chat/records'

/** A step of an answer. The steps are streamed one after the other. */
export type Step =
  | { think: string; cost: number }
  | { say: string }
  /** Tools that the assistant calls at the same time, after the optional text `say`. */
  | { tools: [name: string, args: Record<string, unknown>][]; say?: string }
  /** A search by another agent. The app shows its reasoning, text and tool calls in a separate box. */
  | { research: string; say: string; tools: [name: string, args: Record<string, unknown>][] }
  /** Clarifying questions for the user. After he has answered them, the steps that `then` returns follow. */
  | { ask: ClarifyingQuestion[] }

/** A sample question with its answer. Other questions that match `fits` get the same answer. */
export interface ScriptedAnswer {
  /**
   * Names the entry independently of its question: the BOM answer is called 工控主板 BOM 成本核算, while
   * some entries simply repeat their question. `Reply` drops the title along with `question` and
   * `fits`, so a reply that is built for one question, as in `aboutPart`, needs none.
   */
  title: string
  /**
   * The sample question fixes the figures of its answer, which are typed by hand and have to
   * change together. 5000 ESP32 modules at 650 per reel need 8 reels, 8 × 650 = 5200 pieces, and
   * 5200 × ¥15.90 = ¥82,680. In the BOM answer, 500 sets × ¥186.80 = ¥93,400, and the four parts
   * add up to ¥106.20 per set, the stated 57%. Another question that matches `fits` gets the same
   * figures, even if it names another quantity.
   */
  question: string
  /**
   * Some patterns use lookaheads from the start of the text, so that their words may come in
   * either order: 兼容 STM32F103C8T6 的型号 matches the first entry just as its sample question does.
   * `/$^/` matches only an empty text; the answers about a photo and a BOM file have it, so no
   * other typed question brings them up. None of the patterns has a `g` flag, with which `test`
   * would continue from its last position in these shared objects and miss matches.
   */
  fits: RegExp
  /**
   * Played in order, so a search stands before the text that presents its result. The kind of a
   * step shows only in its keys, and these overlap: `say` occurs in text, tool and research steps,
   * `tools` in the last two. Code that tells them apart has to look for `research` before `tools`,
   * and for `tools` before `say`. Otherwise the first step of the CH340 answer, a text with a
   * call, would pass for plain text.
   */
  steps: Step[]
  /**
   * Returns the steps that follow the clarifying questions. `answer`: the user's answers as JSON, or "reject" if he
   * skips the questions.
   */
  then?: (answer: string) => Step[]
  /**
   * Part numbers that the next question can refer to without naming one. `aboutPart` takes the
   * first of them that the marketplace lists, so their order matters: the STM32 answer puts its
   * recommendation GD32F103C8T6 ahead of the part that it replaces, and 现在多少钱？ then asks for the
   * price of the GD32, if that is listed. Without codes, such a question has nothing to refer to.
   */
  codes?: string[]
  /**
   * Follow-up questions, which need an answer of their own. TPS5430DDAR 的外围电路怎么画？ gets the entry
   * about that circuit, because 外围 is in its pattern. 有没有国产的替代料？ names no part and depends on the
   * `codes` of the answer before it. Others have an entry in `FOLLOW_UP_ANSWERS`. Rewording a
   * suggestion can therefore cut it off from its answer.
   */
  suggestions?: string[]
  /**
   * Keys of `DOCUMENTS`, such as gd32 or move. Both sides are typed with plain strings, so the
   * compiler doesn't notice a misspelt or removed key. One document can serve several answers:
   * tps5430 and layout belong to the choice of a converter and to the question about its inductor.
   */
  documents?: string[]
  /**
   * Written out in full here, whereas `aboutPart` derives its product from the marketplace with
   * `productOf`. The list is independent of `codes`: the STM32 answer has a product for
   * CH32F103C8T6 but no such code, and the code STM32F103C8T6 without a product. `datasheet_url`
   * may be left out, as for the CH32.
   */
  products?: Product[]
  /** File name of the picture that the sample question contains. */
  picture?: string
  /** If set, the answer ends with this error message after its last step. */
  error?: string
}

/** An answer without a sample question, such as `FALLBACK_REPLY`. */
export type Reply = Omit<ScriptedAnswer, 'title' | 'question' | 'fits'>

/**
 * Keeps backslashes as typed, which the formulas need: in an ordinary template, the start of
 * `\frac` becomes a form feed and that of `\times` a tab. Formulas without this tag double their
 * backslashes instead. The tag doesn't suit a text with a fenced block, such as the price chart,
 * because the backslashes that escape its backticks would stay in the text.
 */
const raw = String.raw

/**
 * Patterns of different entries can overlap. The one for choosing a converter would take any
 * question with 12V in it, so it begins with a negative lookahead that rejects two letters
 * followed by three digits. The AMS1117 sample mentions 12V, but its MS111 makes that pattern
 * fail, which leaves the question to the entry about heat. Check a new pattern against the samples
 * of the other entries, and against questions that name a listed part, which `aboutPart` can
 * answer too.
 */
export const SCRIPTED_ANSWERS: ScriptedAnswer[] = [
  {
    title: 'STM32F103C8T6 国产替代',
    question: 'STM32F103C8T6 有没有国产的替代料？要能直接焊上，不改板。',
    fits: /^(?=.*STM32F103C8)(?=.*(替|国产|兼容))/i,
    steps: [
      {
        think:
          '用户要求直接焊接、不改板，所以封装和引脚定义必须一致：LQFP-48，BOOT0、VBAT、晶振和 USB 的位置都要对得上。先在资料库里找引脚兼容的型号，再核对主频、Flash 容量和供货。',
        cost: 5.4,
      },
      {
        tools: [
          ['knowledge_search', { query: 'STM32F103C8T6 引脚兼容 国产 LQFP-48' }],
          ['search_product', { keywords: 'GD32F103C8T6 APM32F103C8T6 CH32F103C8T6' }],
        ],
      },
      {
        say: `有。下面 3 款与 **STM32F103C8T6** 引脚兼容，都是 LQFP-48 封装，可以直接焊到原来的板子上：

| 型号 | 品牌 | 主频 | 参考价 |
| --- | --- | ---: | ---: |
| **GD32F103C8T6** | 兆易创新 | 108 MHz | ¥5.60 |
| **APM32F103C8T6** | 极海 | 96 MHz | ¥4.85 |
| **CH32F103C8T6** | 沁恒 | 72 MHz | ¥4.20 |

首选 **GD32F103C8T6**，多数工程重新编译就能运行。换料前请确认两点：

1. 主频更高，软件延时需要重新校准。[citation:1]
2. 用到 USB 时，请使用外部晶振。[citation:2]`,
      },
    ],
    codes: ['GD32F103C8T6', 'STM32F103C8T6', 'APM32F103C8T6'],
    suggestions: [
      'GD32F103C8T6 现在哪家有现货？',
      '从 STM32 换到 GD32，代码要改哪些地方？',
      '对比这 3 款的工作温度和功耗',
    ],
    documents: ['gd32', 'apm32', 'ch32', 'stm32', 'move', 'usb'],
    products: [
      {
        product_number: 'GD32F103C8T6',
        manufacturer: '兆易创新',
        category: '32位ARM单片机',
        description: 'Cortex-M3，108 MHz，64 KB Flash，20 KB SRAM',
        datasheet_url: '/resources/GD32F103C8T6.pdf',
        photo_url: '/app/ai/chip-lqfp48.png',
        parameters: [
          { parameter_text: '封装', value_text: 'LQFP-48（7×7 mm）' },
          { parameter_text: '工作电压', value_text: '2.6 V – 3.6 V' },
          { parameter_text: '工作温度', value_text: '-40 ℃ – 85 ℃' },
          { parameter_text: 'ADC', value_text: '10 通道，12 位' },
        ],
      },
      {
        product_number: 'APM32F103C8T6',
        manufacturer: '极海',
        category: '32位ARM单片机',
        description: 'Cortex-M3，96 MHz，64 KB Flash，20 KB SRAM',
        datasheet_url: '/resources/APM32F103C8T6.pdf',
        photo_url: '/app/ai/chip-lqfp48.png',
        parameters: [
          { parameter_text: '封装', value_text: 'LQFP-48（7×7 mm）' },
          { parameter_text: '工作电压', value_text: '2.0 V – 3.6 V' },
          { parameter_text: '工作温度', value_text: '-40 ℃ – 105 ℃' },
        ],
      },
      {
        product_number: 'CH32F103C8T6',
        manufacturer: '沁恒',
        category: '32位ARM单片机',
        description: 'Cortex-M3，72 MHz，64 KB Flash，20 KB SRAM',
        photo_url: '',
        parameters: [{ parameter_text: '封装', value_text: 'LQFP-48（7×7 mm）' }],
      },
    ],
  },

  {
    title: '12V 转 5V 降压芯片选型',
    question: '工控板要一颗 12V 转 5V 的降压芯片',
    fits: /^(?!.*[a-z]{2}\d{3}).*(降压|DC-?DC|电源芯片|12 ?V)/i,
    steps: [
      {
        think:
          '12V 转 5V 的型号很多，关键差别在输出电流、输入有没有浪涌、以及对纹波的要求。这些用户没有说，直接推荐容易选错，先问清楚。',
        cost: 4.1,
      },
      { say: '符合条件的型号不少，先确认几个参数。' },
      {
        ask: [
          {
            question_id: 'input',
            question: '12V 从哪里来？会不会有浪涌？',
            options: [
              { value: 'adapter', label: '电源适配器', description: '电压平稳，基本没有浪涌' },
              { value: 'vehicle', label: '车载或蓄电池', description: '可能瞬间冲到 40V' },
              { value: 'bus', label: '工业现场 24V/12V 母线', description: '有感性负载，浪涌较多' },
            ],
            allow_other: true,
          },
          {
            question_id: 'current',
            question: '5V 这一路最大要输出多少电流？',
            options: [
              { value: '1', label: '1A 以内', description: '传感器、单片机、通信模块' },
              { value: '3', label: '1A – 3A', description: '带显示屏、继电器或多个外设' },
              { value: '5', label: '3A 以上', description: '电机驱动、工控主板整板供电' },
            ],
            allow_other: true,
          },
          {
            question_id: 'care',
            question: '还看重什么？可以多选。',
            options: [
              { value: 'ripple', label: '低纹波', desc: '给模拟电路或射频供电' },
              { value: 'size', label: '体积小', desc: '板子空间紧张' },
              { value: 'price', label: '价格低', desc: '批量大，成本敏感' },
              { value: 'stock', label: '现货多', desc: '急用，要马上能买到' },
            ],
            multi_select: true,
          },
        ],
      },
    ],
    // Continues after the three clarifying questions. It gets text, not a parsed object, and
    // builds new steps on each call, so the shared entry stays as it is. The answer to `current`
    // alone decides which part is recommended; "reject" changes only the opening sentence.
    then: (answer) => {
      // Searches the text instead of parsing it, which also copes with "reject", as that isn't
      // JSON. The search depends on the `question_id` and the option's `value` above, and on JSON
      // without spaces, as `JSON.stringify` writes it. The closing quote matters: if the user
      // enters 10 himself, it isn't taken for option 1.
      const small = answer.includes('"current":"1"')
      const large = answer.includes('"current":"5"')
      // Option 1 gives TPS54331DR and option 5 gives TPS54560DDAR. Everything else ends at
      // TPS5430DDAR: option 3, the user's own words, a missing answer and "reject". So there is a
      // recommendation in every case. Each of the three parts has a row in the table below, and a
      // new one would need a row as well.
      const [code, why] = small
        ? ['TPS54331DR', '输出能力 3A，1A 以内使用时温升很低']
        : large
          ? ['TPS54560DDAR', '输出能力 5A，输入最高 60V，能扛住现场浪涌']
          : ['TPS5430DDAR', '输出能力 3A，输入最高 36V，外围只要 7 个元件']
      // Two tool steps, not one step with two calls, so the price search follows the product
      // search. The chosen `code` runs through both searches, the recommendation and the link to
      // the data sheet. This template isn't tagged with `raw`, hence the doubled backslashes. The
      // stated voltage follows from the formula: 10 / 3.24 = 3.086, plus 1 is 4.086, times 1.221
      // gives 4.99V. Other resistor values need a new result.
      return [
        { tools: [['search_product', { keywords: `${code} 降压` }]] },
        { tools: [['search_price', { code, brand: 'TI' }]] },
        {
          say: `${answer === 'reject' ? '没有收到具体参数，按常见的工控主板来选。' : '明白了。'}推荐 **${code}**：${why}。

| 型号 | 输入 | 输出 | 封装 | 含税价 |
| --- | --- | ---: | --- | ---: |
| **TPS54331DR** | 3.5 – 28V | 3A | SOIC-8 | ¥2.20 |
| **TPS5430DDAR** | 5.5 – 36V | 3A | HSOP-8 | ¥4.35 |
| **TPS54560DDAR** | 4.5 – 60V | 5A | HSOP-8 | ¥7.90 |

输出电压由分压电阻决定：

$$V_{OUT} = 1.221 \\times \\left(1 + \\frac{R_1}{R_2}\\right)$$

取 $R_1 = 10\\,k\\Omega$、$R_2 = 3.24\\,k\\Omega$，输出为 4.99V。布局和电感的选法见[数据手册](https://datasheet.kalvo.example/${code}.pdf)。`,
        },
      ]
    },
    codes: ['TPS5430DDAR', 'TPS54331DR'],
    suggestions: ['TPS5430DDAR 的外围电路怎么画？', '有没有国产的替代料？'],
    documents: ['tps5430', 'layout'],
  },

  {
    title: 'ESP32-WROOM-32E 最新行情',
    question: 'ESP32-WROOM-32E 最近行情怎么样？这个月要买 5000 片。',
    fits: /ESP32.*(行情|走势|涨|降价)/i,
    steps: [
      { think: '要给采购建议，需要近半年的成交价、现在的现货量和原厂交期。', cost: 3.2 },
      {
        research: '先看渠道报价，再看原厂公告，排除转载和旧闻。',
        say: '找到 4 条近一个月的报道和 2 份渠道报价，价格方向一致。',
        tools: [
          ['web_search', { query: 'ESP32-WROOM-32E 价格 交期 2026' }],
          ['web_search', { query: '乐鑫 模组 产能 公告' }],
        ],
      },
      { tools: [['search_price', { code: 'ESP32-WROOM-32E', brand: '乐鑫' }]] },
      { tools: [['generate_chart', { type: 'line' }]] },
      {
        say: `**价格在缓慢回落，这个月买是合适的。** 近半年的成交均价：

\`\`\`echarts
{"title":{"text":"ESP32-WROOM-32E 成交均价（元）"},"xAxis":{"type":"category","data":["8月","9月","10月","11月","12月","1月"]},"yAxis":{"type":"value","min":14},"series":[{"name":"整盘","type":"line","smooth":true,"data":[18.6,18.2,17.5,17.1,16.4,15.9]},{"name":"散料","type":"line","smooth":true,"data":[20.1,19.8,18.9,18.2,17.6,17.2]}]}
\`\`\`

- 商城里有现货，5000 片当天可发。
- 原厂交期 6 周，比去年同期短了 4 周。
- 按整盘 650 片一盘，建议买 8 盘（5200 片），每片约 ¥15.90，合计约 **¥82,680**。`,
      },
    ],
    codes: ['ESP32-WROOM-32E'],
    suggestions: ['ESP32-WROOM-32E 和 32UE 有什么区别？', '有没有更便宜的 Wi-Fi 模组？'],
  },

  {
    title: 'LM358DR 识别与报价',
    question: '这颗是什么型号？买 1000 片什么价？',
    fits: /$^/,
    picture: 'photo-lm358.png',
    steps: [
      { think: '丝印 LM358，8 脚 SOIC，应为 TI 的双路运放。先核对完整料号，再按 1000 片查价。', cost: 6.2 },
      { tools: [['search_product', { keywords: 'LM358 SOIC-8' }]] },
      { tools: [['search_price', { code: 'LM358DR', brand: 'Texas Instruments' }]] },
      {
        say: `这是 TI 的 **LM358DR**，双路通用运放，SOIC-8 封装。当前现货报价：

| 数量 | 含税单价 | 发货 |
| --- | ---: | ---: |
| 100 – 999 | ¥0.47 | 当天 |
| 1,000 – 2,499 | **¥0.39** | 当天 |
| 2,500（整盘） | ¥0.34 | 1 – 2 天 |

1,000 片合计约 ¥390。如果能接受整盘，2,500 片合计约 ¥850，每片便宜 13%。`,
      },
    ],
    codes: ['LM358DR'],
    suggestions: ['LM358DR 和 LM358DT 能互换吗？', '有没有轨到轨输出的替代料？'],
    products: [
      {
        product_number: 'LM358DR',
        manufacturer: 'Texas Instruments',
        category: '运算放大器',
        description: '双路通用运算放大器，3 V – 32 V 单电源',
        datasheet_url: '/resources/LM358DR.pdf',
        photo_url: '/app/ai/chip-soic8.png',
        parameters: [
          { parameter_text: '增益带宽', value_text: '0.7 MHz' },
          { parameter_text: '失调电压', value_text: '3 mV（典型值）' },
        ],
      },
    ],
  },

  {
    title: '工控主板 BOM 成本核算',
    question: '按这份 BOM 算一下 500 套的物料成本，哪几颗最贵？',
    fits: /$^/,
    steps: [
      { think: 'BOM 有 64 行。先读文件，合并同料号，再按 500 套的用量查阶梯价。', cost: 4.8 },
      {
        tools: [
          ['read_file', { description: '读取 BOM 文件', file_path: '工控主板_V2.3_BOM.xlsx' }],
          ['execute', { description: '合并同料号并计算用量', command: 'python bom.py --sets 500 --merge' }],
        ],
      },
      {
        tools: [
          ['task', { description: '**批量查价**：64 个料号，每个按 500 套的总用量取阶梯价，缺货的找引脚兼容料。' }],
          ['dataset_search', { query: '工控主板 阶梯价 500 套' }],
        ],
      },
      {
        say: `500 套的物料成本约 **¥93,400**，每套 **¥186.80**。最贵的 4 颗占了 57%：

| 料号 | 用量 | 单价 | 每套 |
| --- | ---: | ---: | ---: |
| **STM32F407VGT6** | 1 | ¥31.50 | ¥31.50 |
| **W5500** | 2 | ¥12.80 | ¥25.60 |
| **TPS54560DDAR** | 3 | ¥7.90 | ¥23.70 |
| **ADM2587EBRWZ** | 1 | ¥25.40 | ¥25.40 |

两处可以省钱：

1. 两颗 **W5500** 换成一颗带交换功能的方案，每套约省 ¥9。
2. 隔离 485 用国产 **SM2582**，每套约省 ¥14，需要重新做 EMC 测试。`,
      },
    ],
    codes: ['STM32F407VGT6', 'W5500'],
    suggestions: ['STM32F407VGT6 有没有国产替代？', 'W5500 现在哪家有现货？'],
  },

  {
    title: 'TPS5430DDAR 外围电路和电感怎么选，纹波要低于 30 mV',
    question: 'TPS5430DDAR 外围电路和电感怎么选，纹波要低于 30 mV',
    fits: /TPS5430.*(外围|电感|纹波|电路)/i,
    steps: [
      { think: '12V 输入、5V 输出、3A。先定电感电流纹波，再由纹波电压反推输出电容的 ESR。', cost: 7.6 },
      { tools: [['dataset_search', { query: 'TPS5430 电感选型 输出纹波' }]] },
      {
        say: raw`按 **12V 输入、5V/3A 输出** 来算，开关频率是 500 kHz。

**1. 电感**

纹波电流取满载的 20%，即 0.6A：

$$L = \frac{V_{OUT}\,(V_{IN}-V_{OUT})}{V_{IN}\cdot f_{SW}\cdot \Delta I_L} = \frac{5\times 7}{12\times 500\,k\times 0.6} \approx 9.7\,\mu H$$

选标准值 **10 µH**，饱和电流不低于 4.5A。

**2. 输出电容**

纹波主要来自电容的 ESR：$ESR \le 30\,mV / 0.6\,A = 50\,m\Omega$。用一颗 **220 µF/10V** 聚合物电容（ESR 约 15 mΩ），再并一颗 10 µF 的 X7R，实测纹波约 12 mV。

**3. 容易忽略的地方**

- 续流二极管用 **B340A**，紧靠 PH 脚。
- BOOT 电容 10 nF，离芯片不超过 3 mm。
- 反馈走线避开电感。`,
      },
    ],
    codes: ['TPS5430DDAR'],
    suggestions: ['能给一份 PCB 布局参考吗？', 'TPS5430DDAR 现在哪家有现货？'],
    documents: ['tps5430', 'layout'],
  },

  {
    title: '丝印 A1SHB 是什么管子',
    question: '丝印 A1SHB 是什么管子',
    fits: /A1SHB/i,
    steps: [
      { tools: [['search_smd_marking', { query: 'A1SHB SOT-23' }]] },
      {
        say: `**A1SHB** 是 **SI2301** 的丝印，SOT-23 封装的 P 沟道 MOS 管：

| 参数 | 数值 |
| --- | --- |
| 耐压 | -20V |
| 电流 | -2.3A |
| 导通电阻 | 约 0.1 Ω（栅压 -4.5V） |

引脚：1 栅极，2 源极，3 漏极。多家厂商用同样的丝印，引脚一致，可以互换。`,
      },
    ],
    codes: ['SI2301'],
    suggestions: ['SI2301 和 AO3401 能互换吗？'],
  },

  {
    title: 'CH340G 和 CH340C 能不能互换',
    question: 'CH340G 和 CH340C 能不能互换',
    fits: /CH340G.*CH340C|CH340C.*CH340G/i,
    steps: [
      { tools: [['read_thread', { thread_id: '3' }]], say: '先看一下您引用的对话。' },
      { tools: [['web_search', { query: 'CH340G CH340C 差异 晶振' }]] },
      {
        say: `**可以，但方向有讲究。**

- **G 换成 C**：可以直接换。C 内置时钟，原来的 12 MHz 晶振和两颗电容留着或去掉都行。
- **C 换成 G**：不行，除非板上已有 12 MHz 晶振的位置。

两颗都是 SOP-16，其他引脚相同，驱动程序也相同。新设计建议直接用 **CH340C**，省 3 个元件。`,
      },
    ],
    codes: ['CH340G', 'CH340C'],
  },

  {
    title: 'AMS1117-3.3 发热严重怎么处理',
    question: 'AMS1117-3.3 发热严重怎么处理？输入 12V，负载 300 mA。',
    fits: /^(?=.*(AMS1117|稳压|LDO))(?=.*(热|烫|温升))/i,
    steps: [
      { think: '线性稳压器的发热等于压差乘电流。12V 降到 3.3V，压差太大。', cost: 2.1 },
      {
        say: raw`问题在压差。线性稳压器把多余的电压全部变成热：

$$P = (12 - 3.3)\times 0.3 = 2.6\,W$$

SOT-223 在普通铺铜下热阻约 60 ℃/W，温升会到 **156 ℃**，芯片会进入过热保护。

按效果排序：

1. **先降压再稳压**：12V → 5V 用 MP2307 这类开关芯片，5V → 3.3V 再用 AMS1117，发热降到 0.5W。
2. **直接换成开关芯片**：3.3V 输出，发热约 0.15W。
3. 加大铺铜面积只能降 20 ℃ 左右，解决不了根本问题。`,
      },
    ],
    codes: ['AMS1117-3.3', 'MP2307DN-LF-Z'],
  },

  {
    title: '对比 200 颗物料的交期',
    question: '对比附件里 200 颗物料的交期，按最晚到货排序',
    fits: /200 ?颗/,
    steps: [{ think: '先读取附件里的物料清单。', cost: 1.4 }],
    error: '一次最多对比 **50** 个型号，请分批提问。',
  },
]

/**
 * Short answers: a sample question, a pattern for similar questions, and the answer. The test user "buyer" has a
 * conversation for each.
 */
export const SHORT_ANSWERS: [question: string, fits: RegExp, answer: string][] = [
  [
    'X5R 和 X7R 电容的区别',
    /X5R|X7R/i,
    'X7R 能用到 **125 ℃**，X5R 只到 **85 ℃**；在各自范围内，容量变化都不超过 ±15%。靠近发热元件时选 X7R。',
  ],
  [
    'NE555 定时电路参数计算',
    /555.*(定时|频率|计算|周期)/,
    '多谐振荡的频率：$f = \\frac{1.44}{(R_1 + 2R_2)\\,C}$。取 $R_1 = 1\\,k\\Omega$、$R_2 = 6.8\\,k\\Omega$、$C = 100\\,nF$，约为 986 Hz。',
  ],
  [
    'RS485 要不要加终端电阻',
    /485.*(终端|匹配|120)/,
    '总线两端各加一颗 **120 Ω**，中间的节点不加。距离短于 10 米、速率低于 9600 时可以不加。',
  ],
  [
    '0603 和 0805 电阻能通用吗',
    /0603.*0805|0805.*0603/,
    '焊盘不同，一般不能直接通用。0805 的额定功率是 1/8 W，0603 是 1/10 W。',
  ],
  [
    'W25Q64 和 GD25Q64 指令一样吗',
    /W25Q64.*GD25Q64|GD25Q64.*W25Q64/i,
    '读、写、擦除的指令相同，设备 ID 不同。程序里如果校验了 ID，需要把 **0xC84017** 加进去。',
  ],
  ['TVS 管怎么选型', /TVS/i, '工作电压取线路电压的 1.1 倍以上，钳位电压低于后级耐压。24V 线路常用 **SMBJ26A**。'],
  [
    '湿敏等级 MSL3 是什么意思',
    /MSL|湿敏/i,
    'MSL3 的料拆开防潮包装后，要在 **168 小时**内完成回流焊；超过时先在 125 ℃ 下烘烤。',
  ],
  [
    '晶振负载电容怎么算',
    /晶振.*电容|负载电容/,
    '$C_1 = C_2 = 2\\,(C_L - C_{杂散})$。标称 12 pF、杂散约 4 pF 时，两边各用 **16 pF**。',
  ],
  [
    'MOS 管驱动电阻取多大',
    /驱动电阻|栅极电阻/,
    '一般 10 Ω 到 47 Ω。小了开关快、干扰大，大了发热多。先用 **22 Ω**，看波形再调。',
  ],
  ['磁珠能不能代替电感', /磁珠/, '不能。磁珠在高频时像电阻，用来吸收干扰；电感储存能量，用在电源转换里。'],
  [
    '散新和原装怎么分辨',
    /散新|翻新|假货|真假|(分辨|鉴别|判断).*原装|原装.*(分辨|鉴别|判断)/,
    '看引脚有没有焊锡和划痕，批次号是否一致，封装表面有没有打磨。拿不准时可以要求卖家提供 **原厂标签** 和检测报告。',
  ],
  [
    '光耦 PC817 的传输比分档',
    /PC817|光耦/i,
    'PC817 的 A 档是 80 – 160%，B 档 130 – 260%，C 档 200 – 400%。开关电源反馈常用 **B 档或 C 档**。',
  ],
  ['4.7 kΩ 上拉适合多快的 I2C', /上拉/, 'I²C 总线电容 100 pF 左右时，4.7 kΩ 适合 **100 kHz**；400 kHz 建议用 2.2 kΩ。'],
]

/** More short answers, mostly to questions that other answers suggest. There are no sample conversations for them. */
export const FOLLOW_UP_ANSWERS: typeof SHORT_ANSWERS = [
  [
    '从 STM32 换到 GD32，代码要改哪些地方？',
    /STM32.*GD32.*(代码|程序|改)|移植/i,
    `多数工程重新编译就能运行，重点检查 4 处：

1. 用循环做的延时会变短，改用定时器。
2. Flash 擦除后等待标志位，不要用固定延时。
3. 串口波特率按新的时钟重新计算。
4. ADC 采样时间适当加长。`,
  ],
  [
    '对比这 3 款的工作温度和功耗',
    /工作温度和功耗/,
    `| 型号 | 工作温度 | 运行电流 |
| --- | --- | ---: |
| **GD32F103C8T6** | -40 – 85 ℃ | 32 mA |
| **APM32F103C8T6** | -40 – 105 ℃ | 27 mA |
| **CH32F103C8T6** | -40 – 85 ℃ | 24 mA |

电流是各自最高主频下的典型值。环境温度可能超过 85 ℃ 时，选 **APM32F103C8T6**。`,
  ],
  [
    'ESP32-WROOM-32E 和 32UE 有什么区别？',
    /32E.*32UE/i,
    '只差天线：**32E** 自带板载天线，**32UE** 是 IPEX 接口，要外接天线。引脚和程序都相同。金属外壳，或者天线要伸出机箱时，选 32UE。',
  ],
  [
    '有没有更便宜的 Wi-Fi 模组？',
    /便宜.*Wi-?Fi|Wi-?Fi.*便宜/i,
    '有，**ESP8266MOD-12F**，价格约是 ESP32-WROOM-32E 的一半。它没有蓝牙，引脚也少，联网开关和传感器上报够用。',
  ],
  [
    'LM358DR 和 LM358DT 能互换吗？',
    /LM358DR.*LM358DT|LM358DT.*LM358DR/i,
    '**可以直接互换。**一颗是 TI 的，一颗是 ST 的，都是 SOIC-8 封装，引脚和供电范围相同。用在精密放大时，请重新校准失调。',
  ],
  [
    '有没有轨到轨输出的替代料？',
    /轨到轨/,
    '有，圣邦微的 **SGM358YS8G**，SOIC-8 封装，引脚与 LM358 相同。注意供电最高 **5.5V**，电源更高的电路不能用。',
  ],
  [
    '能给一份 PCB 布局参考吗？',
    /布局|layout/i,
    `降压电路的布局，按重要性排序：

1. 输入电容离 VIN 脚不超过 5 mm。
2. 续流二极管紧靠 PH 脚，PH 的铜皮不要铺大。
3. 反馈电阻靠近 VSENSE 脚，走线远离电感。
4. 底部焊盘至少打 9 个过孔到地。`,
  ],
  [
    'SI2301 和 AO3401 能互换吗？',
    /SI2301.*AO3401|AO3401.*SI2301/i,
    '**AO3401 可以换下 SI2301**：都是 SOT-23 封装的 P 沟道 MOS 管，引脚相同，AO3401 的耐压（30V）和电流（4A）更高。反过来换时，请先核对这两项。',
  ],
  [
    'BOM 的成本怎么算',
    /BOM|物料清单/i,
    '请把 BOM 里最贵的几个型号发给我，我逐个查价格和现货。演示环境还不能读取文件。',
  ],
  [
    '贴片上的丝印怎么查',
    /丝印|marking/i,
    `丝印很短，同一个丝印可能是几种料，要连同封装一起看。SOT-23 封装里最常见的是：

| 丝印 | 型号 |
| --- | --- |
| J3Y | S8050 |
| 1AM | MMBT3904 |
| A1SHB | SI2301 |
| A2SHB | SI2302 |
| A09T | AO3400 |

不在这里面的，我没有可靠的资料，就不猜了。`,
  ],
  [
    '怎么开店？要多少钱？',
    /开(个|一个|家)?店|入驻|会员费|店铺.*(费|钱)/,
    `先完成企业实名认证，再到 **我的 → 切换卖家 → 店铺详情** 开通。会员费按年付：

| 套餐 | 会员费 | 线上交易 |
| --- | ---: | --- |
| 普通店铺会员 | ¥980 | 不支持 |
| 旗舰店铺会员 | ¥3,000 | 支持 |
| 金牌旗舰店会员 | ¥9,800 | 支持，免佣金 |`,
  ],
  [
    '怎么实名认证？要多久？',
    /(实名|企业)认证|认证.*(多久|资料|怎么)/,
    '在 **我的 → 实名认证** 绑定公司的银行卡，输入收到的验证金，再上传营业执照和法人身份证。审核约一个工作日，完全免费。',
  ],
  [
    '你好',
    /^(你好|您好|嗨|hi|hello|在吗)|你(是谁|能做什么|会什么)/i,
    '您好，我是 KalvoAI。找替代料、查价格和现货、选型、看懂丝印和参数，都可以问我。例如：“LM358 有哪些国产替代？”',
  ],
]

/** The answer to questions that no other answer fits. It says that nothing was found, and suggests other questions. */
export const FALLBACK_REPLY: Reply = {
  steps: [
    { tools: [['knowledge_search', { query: '元器件 常见问题' }]] },
    {
      say: `这个问题我没有查到可靠的资料，就不猜了。

这里是演示环境，只备有商城里的型号和一些常见问题。您可以这样问：

- **替代**：型号加“有哪些国产替代”。
- **价格和现货**：型号加“现在哪家有现货”。
- **选型**：用在哪里，输入输出各是多少。`,
    },
  ],
  suggestions: ['LM358 有哪些国产替代？', 'W25Q64 现在哪家有现货？', '工控板要一颗 12V 转 5V 的降压芯片'],
}

/**
 * Builds the Markdown of a document: the name becomes the top heading, the summary the first
 * paragraph, and `text` follows after a blank line. So `text` starts with a second-level heading,
 * a list or a plain sentence, and repeats neither title nor summary. Both are also returned on
 * their own, for use without the full text. `attachments` is passed on unchanged, and is undefined
 * for a document that has none. `DOCUMENTS` takes its value type from this function, so a field
 * added here belongs to every entry.
 */
const document = (name: string, summary: string, text: string, attachments?: Reference['attachments']) => ({
  name,
  summary,
  text: `# ${name}\n\n${summary}\n\n${text}`,
  attachments,
})

/** Documents that answers cite, keyed by their file name without ".md". */
export const DOCUMENTS: Record<string, ReturnType<typeof document>> = {
  gd32: document(
    'GD32F103xx 数据手册',
    'Cortex-M3 内核，最高 108 MHz，LQFP-48 封装与同系列 STM32 引脚兼容。',
    `## 主要参数

| 项目 | 数值 |
| --- | --- |
| 主频 | 108 MHz |
| Flash | 64 KB，零等待区 32 KB |
| SRAM | 20 KB |
| 工作电压 | 2.6 V – 3.6 V |

## 时钟

内部高速时钟为 8 MHz，出厂校准到 ±1%。USB 需要 48 MHz 的时钟，必须由外部晶振经锁相环得到。

## 订货信息

\`GD32F103C8T6\` 为托盘包装，每盘 250 片；尾缀 TR 为卷带包装，每盘 1500 片。`,
    [
      {
        id: 'gd32-pins',
        type: 'image',
        content: '/app/ai/pinout-lqfp48.png',
        analysis:
          '引脚图：LQFP-48，1 脚在左上角，逆时针排列。**VBAT、BOOT0、PA11/PA12（USB）** 的位置与 STM32F103C8T6 一致。',
        start_pos: 52,
        end_pos: 188,
      },
      {
        id: 'gd32-flash',
        type: 'table',
        content: '| 等待周期 | 主频上限 |\n| --- | ---: |\n| 0 | 108 MHz |\n| 1 | 不需要 |',
        analysis: '零等待区内的程序可以全速运行，超过 32 KB 的部分速度会下降。',
        start_pos: 190,
        end_pos: 260,
      },
      {
        id: 'gd32-clock',
        type: 'code',
        content:
          '```c\n/* 108 MHz：8 MHz 晶振 × 13.5 */\nrcu_pll_config(RCU_PLLSRC_HXTAL, RCU_PLL_MUL27);\nrcu_system_clock_source_config(RCU_CKSYSSRC_PLL);\n```',
        start_pos: 262,
        end_pos: 390,
      },
    ],
  ),
  apm32: document(
    'APM32F103x8 数据手册',
    '极海 Cortex-M3 单片机，最高 96 MHz，工作温度可达 105 ℃。',
    '## 兼容性\n\n引脚、外设地址和中断编号与 STM32F103x8 相同。编程工具需要更新器件包。\n\n## 功耗\n\n运行模式 96 MHz 下典型值 27 mA，停机模式 14 µA。',
  ),
  ch32: document(
    'CH32F103C8T6 产品说明',
    '沁恒 Cortex-M3 单片机，内置 USB 主机和设备控制器。',
    '## 特点\n\n- 72 MHz 主频，64 KB Flash，20 KB SRAM。\n- 两路 USB，其中一路可做主机。\n- 触摸按键检测。',
  ),
  stm32: document(
    'STM32F103x8 数据手册',
    '原型号的电气参数、引脚定义和封装尺寸。',
    '## 封装\n\nLQFP-48，7×7 mm，引脚间距 0.5 mm。\n\n## 推荐工作条件\n\n| 项目 | 最小 | 最大 |\n| --- | ---: | ---: |\n| VDD | 2.0 V | 3.6 V |\n| 环境温度 | -40 ℃ | 85 ℃ |',
  ),
  move: document(
    '从 STM32F103 移植到 GD32F103',
    '移植时需要检查的 8 项内容，附软件延时的校准方法。',
    '1. 主频提高后，用循环做的延时会变短，改用定时器。\n2. Flash 写入时间不同，擦除后等待标志位，不要用固定延时。\n3. 串口波特率按新的时钟重新计算。\n4. ADC 采样时间适当加长。',
  ),
  usb: document(
    'USB 时钟设计注意事项',
    '为什么使用 USB 时必须接外部晶振，以及晶振的精度要求。',
    'USB 全速设备要求时钟误差不超过 ±0.25%。内部时钟随温度漂移可达 ±2%，会造成枚举失败。请使用 8 MHz、±30 ppm 的晶振。',
  ),
  tps5430: document(
    'TPS5430 数据手册',
    '5.5 – 36V 输入、3A 输出的降压转换器，开关频率 500 kHz。',
    '## 典型应用\n\n12V 输入、5V/3A 输出时，电感 10 – 15 µH，输出电容 220 µF。\n\n## 热性能\n\n底部散热焊盘需要至少 9 个过孔连接到地平面。',
    [
      {
        id: 'tps5430-circuit',
        type: 'image',
        content: '/app/ai/circuit-buck.png',
        analysis: '典型应用电路：**BOOT 电容 10 nF** 接在 BOOT 与 PH 之间，续流二极管紧靠 PH 脚。',
        start_pos: 60,
        end_pos: 140,
      },
    ],
  ),
  layout: document(
    '降压电路布局指南',
    '输入电容、续流二极管和电感的摆放顺序，附四层板示例。',
    '1. 输入电容离 VIN 脚不超过 5 mm。\n2. PH 节点的铜皮只要够宽，不要铺大。\n3. 反馈电阻靠近 VSENSE 脚，走线远离电感。',
  ),
}
