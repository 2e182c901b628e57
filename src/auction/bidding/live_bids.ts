import { proxyRefs, watch } from 'vue'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { unknown } from '../../shell/who'
import type { Bid } from '../lot/record'
import type { Auction } from './auction'
import { useChannel } from './channel'

/** What everybody on the line hears: a bid, perhaps with a new end, or words for one user. */
interface Message {
  msg?: Bid & { ltm_auction_end_delay?: number }
  title?: string
  to_user?: string | number
}

/** During the bidding every bid reaches every bidder at once. `mine` is called when one's own has been accepted. */
export function useLiveBids(auction: Auction, mine: () => void) {
  const screen = useScreen()
  const channel = useChannel(`/websocket/goodsdetail/${encodeURIComponent(auction.id)}`, {
    hear,
    opened(again) {
      if (again) toast('连接已恢复')
      // What was said in the gap has been missed, a new end too.
      void auction.readBids()
      void auction.readLot()
    },
    probe: () => auction.readBids(),
  })

  function hear(text: string): void {
    const { msg, title, to_user } = read(text)
    const { person } = auction
    if (title && person !== unknown && person && String(to_user) === String(person.id)) toast(String(title))
    if (typeof msg !== 'object' || !msg) return
    const { ltm_auction_end_delay, ...bid } = msg
    const own = !!auction.own && String(bid.id_auction) === auction.own
    const accepted = Number(bid.is_accept) === 1
    if (accepted) auction.addBid(bid)
    if (accepted && own) mine()
    if (own) toast(accepted ? '您的报价成功' : '您的报价失败')
    else if (accepted) toast('有新的报价产生')
    if (ltm_auction_end_delay) auction.moveEnd(Number(ltm_auction_end_delay))
  }

  const shouldRun = () => auction.phase === 2 && !auction.preview && screen.state.shown
  watch(shouldRun, (run) => run && channel.open(), { immediate: true })
  screen.on('hide', channel.close)

  /** After a bid whose outcome the line may not tell. Gives whether there was anything to tell. */
  async function tellOutcome(): Promise<boolean> {
    const before = auction.bids?.length ?? 0
    await auction.readBids()
    const [newest] = auction.bids ?? []
    if (!newest || auction.bids!.length <= before) return false
    const own = String(newest.id_auction) === auction.own
    const accepted = Number(newest.is_accept) === 1
    if (own && accepted) mine()
    toast(!own ? '有新的报价产生' : accepted ? '您的报价成功' : '您的报价失败')
    return true
  }

  return proxyRefs({ lost: channel.lost, send: channel.send, tellOutcome })
}

/** A line of text that makes no sense says nothing. */
function read(text: string): Message {
  try {
    return Object(JSON.parse(text)) as Message
  } catch {
    return {}
  }
}
