import type { Hono } from 'hono'
import type { Branch } from '../../src/common/bank/bank'
import logos from '../../src/common/bank/logos.json' with { type: 'json' }
import { cityData } from '../../src/common/region/region'
import { ok, withSignedIn, type World } from '../world/world'

const COMPANIES = {
  100: '中国邮政储蓄银行',
  102: '中国工商银行',
  103: '中国农业银行',
  104: '中国银行',
  105: '中国建设银行',
  301: '交通银行',
  302: '中信银行',
  305: '中国民生银行',
  307: '平安银行',
  308: '招商银行',
  309: '兴业银行',
}

const cities = cityData.flatMap(({ children }) => children).filter(({ value }) => value < '710000')

/** One branch of each bank in every city. */
const branches: Branch[] = Object.entries(COMPANIES).flatMap(([bank_code, bank]) =>
  cities.map(({ value, label }) => ({
    name: `${bank}股份有限公司${label.endsWith('市') ? `${label.slice(0, -1)}分行` : `${label}支行`}`,
    bank_code,
    bank_branch_code: `${bank_code}${value}001`,
  })),
)

/** Routes for searching bank branches, and for the logos of the banks. */
export function bankRoutes(app: Hono, world: World): void {
  app.get('/identify/query/bankCode', (c) => {
    const name = c.req.query('name') ?? ''
    return withSignedIn(c, world, () => ok(c, branches.filter((branch) => branch.name.includes(name)).slice(0, 30)))
  })

  app.get('/app/static/bank_logo/:file', (c, next) => {
    const names = Object.entries(logos)
    const place = names.findIndex(([, logo]) => c.req.param('file') === `${logo}.png`)
    return place < 0 ? next() : c.body(drawLogo(names[place]![0], place), 200, { 'content-type': 'image/svg+xml' })
  })
}

/** Draws a bank's logo: the first distinctive character of its name, on a colour of its own. */
function drawLogo(name: string, place: number): string {
  const [character] = name.replace(/^(中国|台湾|中)(?!国?银行)/, '')
  const hue = (place * 137) % 360
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 72 72"><circle cx="36" cy="36" r="36" fill="hsl(${hue} 42% 92%)"/>
<text x="36" y="47" text-anchor="middle" font-family="'PingFang SC', 'Noto Sans CJK SC', sans-serif" font-size="31" font-weight="600" fill="hsl(${hue} 38% 36%)">${character}</text></svg>`
}
