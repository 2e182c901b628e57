/*
 * Supplies the fixed marketplace data from which the sandbox is filled, mostly as text tables that
 * are easy to edit by hand. `parseTable` turns a flat table into rows of trimmed cells, and
 * `SELLERS` converts such rows into typed records once, when the module loads. The category trees
 * are exported as raw text instead, because their indentation carries the level and `parseTable`
 * would trim it away. Company ids tie the data together: the fixed listings and the recommended
 * stores refer to rows of `SELLERS`, and `World` builds its companies from the same rows.
 * `world.ts` imports this module at run time, so only a type is imported in return, which avoids a
 * circular load.
 */
import type { Company } from './world'

/**
 * Three levels of categories on the marketplace, and their part numbers. Columns: part number, brand, package, unit price in yuan
 * for large orders. A star after a part number means that most stores have it in stock.
 */
export const CATALOGUE = `
集成电路
  单片机
    32位ARM单片机
      STM32F103C8T6* | ST | LQFP-48 | 6.62
      STM32F103C8T6TR | ST | LQFP-48 | 6.58
      STM32F103CBT6 | ST | LQFP-48 | 7.9
      STM32F103RCT6 | ST | LQFP-64 | 10.4
      STM32F103VET6 | ST | LQFP-100 | 14.2
      STM32F407VGT6 | ST | LQFP-100 | 31.5
      STM32F407ZGT6 | ST | LQFP-144 | 36.8
      STM32G030F6P6 | ST | TSSOP-20 | 2.15
      STM32H743VIT6 | ST | LQFP-100 | 58
      GD32F303CCT6 | 兆易创新 | LQFP-48 | 6.1
      GD32F103C8T6 | 兆易创新 | LQFP-48 | 4.35
      LPC1768FBD100 | NXP | LQFP-100 | 39.6
    8位单片机
      ATMEGA328P-AU | Microchip | TQFP-32 | 9.8
      ATTINY85-20SU | Microchip | SOIC-8 | 6.9
      PIC16F877A-I/PT | Microchip | TQFP-44 | 27.5
      STM8S003F3P6 | ST | TSSOP-20 | 1.28
      STC89C52RC-40I | 宏晶 | DIP-40 | 3.6
  电源管理
    降压芯片
      TPS5430DDAR* | TI | HSOP-8 | 4.35
      TPS54331DR | TI | SOIC-8 | 2.2
      LM2596S-5.0 | TI | TO-263-5 | 3.4
      MP1584EN-LF-Z | MPS | SOIC-8 | 1.9
      MP2307DN-LF-Z | MPS | SOIC-8 | 1.15
    线性稳压器
      AMS1117-3.3* | AMS | SOT-223 | 0.28
      LM7805CT | onsemi | TO-220 | 1.25
      LP2985-33DBVR | TI | SOT-23-5 | 0.62
      ME6211C33M5G-N | 南京微盟 | SOT-23-5 | 0.16
      TL431AIDBZR | TI | SOT-23 | 0.34
    电池管理
      TP4056 | 拓微 | SOIC-8 | 0.36
      BQ24075RGTR | TI | QFN-16 | 6.4
  放大器与比较器
    运算放大器
      LM358DR* | TI | SOIC-8 | 0.315
      LM358DR2G | onsemi | SOIC-8 | 0.33
      LM358DT | ST | SOIC-8 | 0.36
      LM324DR | TI | SOIC-14 | 0.48
      OPA2134UA | TI | SOIC-8 | 14.6
      OP07CDR | TI | SOIC-8 | 1.7
      SGM358YS8G | 圣邦微 | SOIC-8 | 0.42
    比较器
      LM393DR | TI | SOIC-8 | 0.29
      LM339DR | TI | SOIC-14 | 0.41
  接口芯片
    串口与总线
      MAX3232ESE+ | ADI | SOIC-16 | 5.9
      MAX485ESA+ | ADI | SOIC-8 | 4.7
      SP3485EN-L/TR | MaxLinear | SOIC-8 | 1.65
      CH340G | 沁恒 | SOIC-16 | 1.95
      CP2102-GMR | Silicon Labs | QFN-28 | 7.2
      TJA1050T/CM | NXP | SOIC-8 | 2.9
    以太网
      W5500 | WIZnet | LQFP-48 | 12.8
      LAN8720A-CP-TR | Microchip | QFN-24 | 6.3
  存储器
    闪存
      W25Q64JVSSIQ | 华邦 | SOIC-8 | 2.75
      W25Q128JVSIQ | 华邦 | SOIC-8 | 4.4
      GD25Q32CSIG | 兆易创新 | SOIC-8 | 1.45
    EEPROM
      AT24C02C-SSHM-T | Microchip | SOIC-8 | 0.58
      AT24C256C-SSHL-T | Microchip | SOIC-8 | 1.62
  逻辑与定时
    逻辑芯片
      SN74HC595DR | TI | SOIC-16 | 0.52
      SN74HC245DWR | TI | SOIC-20 | 1.35
      ULN2003ADR | TI | SOIC-16 | 0.55
    定时器与时钟
      NE555DR* | TI | SOIC-8 | 0.37
      DS1307ZN+ | ADI | SOIC-8 | 6.8
      PCF8563T/5 | NXP | SOIC-8 | 1.3
分立器件
  二极管
    肖特基二极管
      SS34 | 晶导微 | SMA | 0.085
      SS54 | 晶导微 | SMC | 0.19
      1N5819W | 长电科技 | SOD-123 | 0.045
      BAT54S | Nexperia | SOT-23 | 0.06
    整流与开关二极管
      M7 | 晶导微 | SMA | 0.04
      1N4148W | 长电科技 | SOD-123 | 0.022
      1N4007 | 晶导微 | DO-41 | 0.05
    瞬态抑制二极管
      SMBJ12CA | Littelfuse | SMB | 0.42
      SMAJ5.0A | 君耀 | SMA | 0.13
  三极管
    通用三极管
      S8050 | 长电科技 | SOT-23 | 0.032
      MMBT3904 | Nexperia | SOT-23 | 0.035
      BC547B | onsemi | TO-92 | 0.12
  场效应管
    功率场效应管
      IRF540NPBF | Infineon | TO-220 | 2.6
      IRLZ44NPBF | Infineon | TO-220 | 2.95
      AO3400A | AOS | SOT-23 | 0.11
      SI2302CDS-T1-GE3 | Vishay | SOT-23 | 0.31
      2N7002 | 长电科技 | SOT-23 | 0.042
被动元件
  电容
    贴片陶瓷电容
      GRM188R71H104KA93D* | muRata | 0603 | 0.021
      CL10A106KP8NNNC | 三星电机 | 0603 | 0.032
      CL21A226MAQNNNE | 三星电机 | 0805 | 0.075
      CC0603KRX7R9BB104 | 国巨 | 0603 | 0.014
    铝电解电容
      EEEFK1V101P | 松下 | SMD-8 | 0.86
      UVR1E102MPD | 尼吉康 | DIP-10 | 0.72
  电阻
    贴片电阻
      RC0603FR-0710KL | 国巨 | 0603 | 0.0062
      RC0805JR-070RL | 国巨 | 0805 | 0.0075
      WSL2512R0100FEA | Vishay | 2512 | 1.1
  电感
    功率电感
      SWPA5040S100MT | 顺络电子 | 5040 | 0.44
      SLF7045T-100M1R3 | TDK | 7045 | 1.55
模块与传感器
  无线模块
    Wi-Fi与蓝牙模块
      ESP32-WROOM-32E* | 乐鑫 | SMD-38 | 13.8
      ESP32-S3-WROOM-1-N8 | 乐鑫 | SMD-41 | 17.9
      ESP8266MOD-12F | 安信可 | SMD-22 | 7.4
    蜂窝与远距离模块
      RA-02 | 安信可 | SMD-16 | 14.5
  传感器
    温湿度传感器
      SHT30-DIS-B2.5KS | Sensirion | DFN-8 | 5.8
      DS18B20+ | ADI | TO-92 | 6.2
    运动传感器
      MPU-6050 | TDK | QFN-24 | 11.6
连接器与机电
  连接器
    USB连接器
      TYPE-C-31-M-12 | 韩国韩荣 | SMD-16 | 0.46
      USB4105-GF-A | GCT | SMD-16 | 3.1
    线对板连接器
      B2B-XH-A(LF)(SN) | JST | DIP-2 | 0.15
      XH-4A | 长江连接器 | DIP-4 | 0.11
  继电器与晶振
    继电器
      SRD-05VDC-SL-C | 松乐 | DIP-5 | 1.45
      G5NB-1A-E-DC5 | 欧姆龙 | DIP-4 | 3.2
    晶振
      X322525MOB4SI | 扬兴 | SMD-3225 | 0.34
`

/** Parses a text table into rows of cells. Each line is a row, and "|" separates its cells. */
export const parseTable = (table: string): string[][] =>
  table
    .trim()
    .split('\n')
    .map((line) => line.split('|').map((cell) => cell.trim()))

/** A store of the marketplace. Some belong to test users; the others are simulated. */
export interface Seller {
  /**
   * Key of the store in `World.companies`, and so also the holder id of its purse. It must be
   * unique, not 0, and different from every user id, because purses of companies and of users
   * without a company share one map. The stores 2102, 2112 and 2114 also belong to test users.
   * `World` lists the test users' companies after the sellers, so for these ids the record from
   * `seedPeople` replaces the one made from this table.
   */
  company_id: number
  /**
   * Not unique: 2136 and 2140 have the same name but differ in level and kind of company, so look
   * stores up by id. The names of 2102, 2112 and 2114 are written again in `seedPeople`, and that
   * copy is the one that ends up in `World.companies`. Change both places together, or the store
   * and its company will show different names.
   */
  company_name: string
  /**
   * The rows use 1, 2, 10, 30 and 40, so the values are ordered but not consecutive and can't
   * serve as an index into a list. `World` doesn't copy the level into its companies, so code that
   * needs it must read it from `SELLERS`.
   */
  level: number
  /**
   * Taken from `Company`, so that both types accept the same numbers. It also decides the kind of
   * e-account: `purseOf` gives a store with 2 the `userType` "13", and a store with 1 or 0 the
   * `userType` "12". For example, 2120 gets "13", and 2143, the only row with 0, gets "12".
   */
  org_type: Company['org_type']
  /** Letter and colour number of the drawn logo, such as "L0". Empty if the store has no logo. */
  logo: string
  /** Second-level categories in which the store specialises, joined by ",". */
  at_home: string
  /**
   * Free text in the last column. It must not contain "|", because `parseTable` would split it
   * there and the part after the bar would be dropped without an error. Commas do no harm here,
   * unlike in `at_home`, where they separate categories.
   */
  desc_shop: string
}

/**
 * Columns: company id, name, level, kind of company, logo, specialities, description. They are
 * matched by position, so a new column needs the same change in the destructuring below. A store
 * without a logo still needs its empty cell: the row of 2120 has only spaces between two bars,
 * which gives `logo` "" and keeps the later cells in place. Don't leave a blank line between rows,
 * because it would become a store with id 0. All worlds share this array, so a change to a record
 * at run time would outlast a reset.
 */
export const SELLERS: Seller[] = parseTable(`
2102 | 深圳市澜朵微电子有限公司 | 40 | 1 | L0 | 单片机,电源管理,接口芯片 | ST、TI 现货，原装正品，当天发货，小批量可拆
2111 | 上海屿麦电子科技有限公司 | 30 | 1 | Y1 | 电源管理,放大器与比较器 | 工业与汽车级电源芯片，可提供原厂出货证明
2112 | 东莞市衡柚元件商行 | 1 | 2 | H2 | 二极管,三极管,电容 | 二三极管、阻容感整盘现货，支持自提
2113 | 北京泊橡芯科电子有限公司 | 40 | 1 | B3 | 单片机,无线模块,存储器 | 乐鑫模组与存储芯片，整盘带原厂标签
2114 | 厦门澄狸半导体有限公司 | 30 | 1 | C4 | 单片机,接口芯片 | 专注 ARM 单片机，可代烧录，支持第三方检测
2115 | 苏州锦獭电子有限公司 | 10 | 1 | J5 | 单片机,逻辑与定时 | 工厂余料与样片，少量现货，先到先得
2116 | 杭州栖鹭电子有限公司 | 30 | 1 | Q1 | 传感器,无线模块 | 环境与运动传感器，附校准数据
2117 | 深圳市砚禾微科技有限公司 | 40 | 1 | Y0 | 存储器,接口芯片,单片机 | 华邦、兆易创新全系列闪存，账期可谈
2118 | 广州市漫杉电子有限公司 | 30 | 1 | S2 | 场效应管,电源管理 | 功率器件现货，支持来料加工与编带
2119 | 成都岚芥电子科技有限公司 | 30 | 1 | L4 | 放大器与比较器,传感器 | 仪表与测量方案常备料，可配单
2120 | 深圳市福田区苇舟电子商行 | 1 | 2 |  | 二极管,三极管,逻辑与定时 | 华强北实体柜台，零售批发均可
2121 | 南京钧橙半导体有限公司 | 40 | 1 | J3 | 电源管理,场效应管 | 车规电源与功率器件，批次可追溯
2122 | 武汉芷航电子有限公司 | 30 | 1 | Z5 | 接口芯片,无线模块 | 工业通信芯片，提供参考设计
2123 | 深圳市檀雀科技有限公司 | 30 | 1 | T1 | 单片机,电源管理 | 小家电与电动工具方案常用料，整箱发货
2124 | 宁波沐槿连接器有限公司 | 30 | 1 | M2 | 连接器,继电器与晶振 | 连接器工厂直供，可定制线长与镀层
2125 | 东莞市垚森电子有限公司 | 10 | 1 | Y4 | 电阻,电容,电感 | 阻容感一站配齐，满五百元包邮
2126 | 天津云箬电子科技有限公司 | 30 | 1 | R0 | 电容,电感 | 村田、三星电机代理货源，附出厂检验报告
2127 | 深圳市龙华区拾贝电子经营部 | 1 | 2 |  | 电阻,电容 | 样品盒、散料、尾盘
2128 | 合肥岑溪微电子有限公司 | 40 | 1 | X1 | 单片机,存储器 | 国产替代料现货，免费寄送样片
2129 | 西安昭麓电子有限公司 | 30 | 1 | Z3 | 放大器与比较器,接口芯片 | 高可靠器件，支持老化筛选
2130 | 青岛屹贝元件有限公司 | 10 | 1 | B5 | 继电器与晶振,连接器 | 继电器、晶振常备库存二百万只
2131 | 深圳市南琴微电子有限公司 | 40 | 1 | N0 | 电源管理,单片机,放大器与比较器 | TI 全系列，香港仓与深圳仓双仓发货
2132 | 无锡芊朴半导体有限公司 | 30 | 1 | P2 | 场效应管,二极管 | 自有封测线，支持定制丝印
2133 | 佛山市顺德区禾汀电子厂 | 10 | 2 | T4 | 二极管,三极管 | 整流、开关二极管工厂价
2134 | 重庆弥川电子有限公司 | 30 | 1 | M3 | 单片机,传感器 | 汽车电子配套，西南地区次日达
2135 | 深圳市葵屿科技有限公司 | 30 | 1 | K1 | 无线模块,单片机 | 物联网模组，提供固件与认证支持
2136 | 长沙榆舟电子商行 | 1 | 2 |  | 逻辑与定时,接口芯片 | 维修常用芯片，一片起售
2137 | 上海泠枫国际贸易有限公司 | 40 | 1 | F5 | 放大器与比较器,接口芯片,传感器 | 进口器件现货，报关单齐全
2138 | 深圳市宝安区星榛电子有限公司 | 30 | 1 | X0 | 存储器,电源管理 | 整盘现货，支持月结
2139 | 珠海霁蓝电子有限公司 | 30 | 1 | A4 | 电源管理 | 电池充电与保护方案
2140 | 长沙榆舟电子商行 | 10 | 1 | S5 | 电阻,二极管 | 照明与电源厂余料
2141 | 深圳市初砾半导体有限公司 | 30 | 1 | G1 | 场效应管,三极管 | MOS 管专营，参数一致性可配对
2142 | 郑州麦渡电子有限公司 | 2 | 1 | D2 | 单片机,逻辑与定时 | 教学与实验套件用料，支持开票
2143 | 大连桅声电子有限公司 | 30 | 0 |  | 传感器,单片机 | 新开店铺，企业认证进行中
`).map(([id, company_name, level, org_type, logo, at_home, desc_shop]) => ({
  company_id: Number(id),
  company_name: company_name!,
  level: Number(level),
  org_type: Number(org_type) as Company['org_type'],
  logo: logo!,
  at_home: at_home!,
  desc_shop: desc_shop!,
}))

/** Categories for auctions. They are separate from those in `CATALOGUE`. */
export const AUCTION_CATALOGUE = `
电子元器件
  集成电路
    呆滞库存
  被动元件
  连接器与线材
生产设备
  贴片与插件设备
  焊接设备
  检测设备
仪器仪表
  示波器
  电源与负载
  频谱与网络分析仪
办公与仓储
  办公设备
  仓储货架
整厂转让
`

/** Initial purchase requests. Columns: part number, brand, package, batch, quantity, days until the request expires, description. */
export const PURCHASE_REQUESTS = `
STM32F407VGT6 | ST | LQFP-100 | 2300+ | 5000 | 7 | 只要原装，需提供原厂标签照片
TPS5430DDAR | TI | HSOP-8 | 不限年份 | 12000 | 15 | 可分两批交货
GRM188R71H104KA93D | muRata | 0603 | 2320+ | 400000 | 7 |
ESP32-WROOM-32E | 乐鑫 | SMD-38 | 2400+ | 2600 | 30 | 需要 8MB 闪存版本的也可以报
MAX3232ESE+ | ADI | SOIC-16 | 2022+ | 3000 | 15 |
LM2596S-5.0 | TI | TO-263-5 | 2023+ | 8000 | 7 | 含税，月结三十天
W25Q128JVSIQ | 华邦 | SOIC-8 | 2024+ | 20000 | 30 | 长期需求，每月两万片
SMBJ12CA | Littelfuse | SMB | 不限年份 | 50000 | 15 |
IRF540NPBF | Infineon | TO-220 | 2021+ | 1500 | 7 | 急料，希望三天内到深圳
PIC16F877A-I/PT | Microchip | TQFP-44 | 不限年份 | 600 | 30 | 停产维护用，接受拆机件请注明
SHT30-DIS-B2.5KS | Sensirion | DFN-8 | 2024+ | 10000 | 15 |
GD32F303CCT6 | 兆易创新 | LQFP-48 | 2023+ | 30000 | 30 | 新项目量产，先要五十片样品
OPA2134UA | TI | SOIC-8 | 2022+ | 900 | 7 |
SRD-05VDC-SL-C | 松乐 | DIP-5 | 2024+ | 60000 | 15 | 工厂直供优先
RC0603FR-0710KL | 国巨 | 0603 | 不限年份 | 1000000 | 30 |
TJA1050T/CM | NXP | SOIC-8 | 2023+ | 4000 | 7 | 需要车规证明
`

/**
 * Listings with fixed data, keyed by company id, so that the mall's home screen can show them. All other listings are random.
 * `top`: searches show the listing at the top.
 */
export const FIRST_GOODS: Record<number, [code: string, stock: number, batch_no: string, top?: boolean]> = {
  2102: ['STM32F103C8T6', 48_000, '2338+', true],
  2111: ['TPS5430DDAR', 15_000, '2412+'],
  2113: ['ESP32-WROOM-32E', 6_500, '2405+'],
  2112: ['LM358DR', 120_000, '2330+'],
  2117: ['W25Q64JVSSIQ', 36_000, '2418+'],
  2131: ['LM358DR', 250_000, '2421+', true],
  2128: ['GD32F303CCT6', 18_000, '2409+'],
  2121: ['IRF540NPBF', 22_000, '2347+'],
}

/** Company ids of the stores that the mall's home screen recommends, in this order. */
export const RECOMMENDED_STORES = [
  2102, 2111, 2112, 2113, 2114, 2117, 2116, 2118, 2121, 2119, 2123, 2128, 2126, 2131, 2124,
]
