import { proxyRefs, watch } from 'vue'
import { toast } from '../../shell/dialogs'
import { useScreen } from '../../shell/navigation'
import { uri } from '../../shell/server'
import type { Bid } from '../lot/record'
import type { Auction } from './auction'
import { isAccepted } from './bids'
import { useSocket } from './socket'

/**
 * A message from the socket. All users who watch the auction receive it. `msg`: a new bid, with the new end of the
 * auction if the bid has postponed the end. `title`: a text that only the user with the id `to_user` should see.
 */
interface Message {
  msg?: Bid & { ltm_auction_end_delay?: number }
  title?: string
  to_user?: string | number
}

/** Receives new bids over a WebSocket while bidding is open and the screen is on top. */
export function useLiveBids(auction: Auction) {
  const screen = useScreen()
  const channel = useSocket(uri`/websocket/goodsdetail/${auction.id}`, {
    hear,
    opened(wasLost) {
      if (wasLost) toast('连接已恢复')
      // Loads what the socket can't have reported while it was closed: new bids and a postponed end of the auction.
      void auction.readBids()
      void auction.readLot()
    },
    probe: () => auction.readBids(),
  })

  function hear(text: string): void {
    const { msg, title, to_user } = parseMessage(text)
    const { person } = auction
    if (title && person && String(to_user) === String(person.id)) toast(String(title))
    if (typeof msg !== 'object' || !msg) return
    const { ltm_auction_end_delay, ...bid } = msg
    if (ltm_auction_end_delay) auction.moveEnd(Number(ltm_auction_end_delay))
    if (isAccepted(bid)) auction.addBid(bid)
    if (isAccepted(bid) || auction.isOwn(bid)) showOutcome(bid)
  }

  function showOutcome(bid: Bid): void {
    if (!auction.isOwn(bid)) toast('有新的报价产生')
    else toast(isAccepted(bid) ? '您的报价成功' : '您的报价失败')
  }

  const shouldRun = () => auction.phase === 2 && !auction.preview && screen.state.shown
  watch(shouldRun, (run) => run && channel.open(), { immediate: true })
  screen.on('hide', channel.close)
  // The socket may have died while the app was in the background. The `watch` above doesn't notice the app's return,
  // because the screen counts as shown all the time.
  screen.on('show', () => shouldRun() && channel.renew())

  /**
   * Used when the socket may not report the user's bid: loads the bids, and shows a toast about the newest bid if there
   * are new ones. `before`: the bids when he sent his bid. Returns whether the list now contains his bid.
   */
  async function tellOutcome(before: Bid[]): Promise<boolean> {
    await auction.readBids()
    const bids = auction.bids ?? []
    if (bids.length > before.length && screen.state.shown) showOutcome(bids[0]!)
    return bids.filter(auction.isOwn).length > before.filter(auction.isOwn).length
  }

  return proxyRefs({ lost: channel.lost, send: channel.send, tellOutcome })
}

/** Parses a message from the socket. Invalid JSON becomes an empty message, which is ignored. */
function parseMessage(text: string): Message {
  try {
    return Object(JSON.parse(text)) as Message
  } catch {
    return {}
  }
}
