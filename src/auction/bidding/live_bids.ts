import { proxyRefs, watch } from 'vue'
import { toast } from '../../shell/dialogs'
import { useScreen } from '../../shell/navigation'
import { uri } from '../../shell/server'
import type { Bid } from '../lot/record'
import type { Auction } from './auction'
import { isAccepted } from './bids'
import { useSocket } from './socket'

/** What everybody on the line hears: a bid, perhaps with a new end, or words for one user. */
interface Message {
  msg?: Bid & { ltm_auction_end_delay?: number }
  title?: string
  to_user?: string | number
}

/** During the bidding every bid reaches every bidder at once. */
export function useLiveBids(auction: Auction) {
  const screen = useScreen()
  const channel = useSocket(uri`/websocket/goodsdetail/${auction.id}`, {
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
    if (title && person && String(to_user) === String(person.id)) toast(String(title))
    if (typeof msg !== 'object' || !msg) return
    const { ltm_auction_end_delay, ...bid } = msg
    if (ltm_auction_end_delay) auction.moveEnd(Number(ltm_auction_end_delay))
    if (isAccepted(bid)) auction.addBid(bid)
    if (isAccepted(bid) || auction.isOwn(bid)) tell(bid)
  }

  function tell(bid: Bid): void {
    if (!auction.isOwn(bid)) toast('有新的报价产生')
    else toast(isAccepted(bid) ? '您的报价成功' : '您的报价失败')
  }

  const shouldRun = () => auction.phase === 2 && !auction.preview && screen.state.shown
  watch(shouldRun, (run) => run && channel.open(), { immediate: true })
  screen.on('hide', channel.close)
  // Back from another app, without having been hidden: the line may have died there.
  screen.on('show', () => shouldRun() && channel.renew())

  /** After a bid whose outcome the line may not tell; `before` are the bids that stood when it went out. Gives whether it came. */
  async function tellOutcome(before: Bid[]): Promise<boolean> {
    await auction.readBids()
    const bids = auction.bids ?? []
    if (bids.length > before.length && screen.state.shown) tell(bids[0]!)
    return bids.filter(auction.isOwn).length > before.filter(auction.isOwn).length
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
