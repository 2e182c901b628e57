import type { Hono } from 'hono'
import { account } from './account/account'
import { members } from './account/members'
import { disputes } from './aftersales/disputes'
import { invoices } from './aftersales/invoices'
import { returns } from './aftersales/returns'
import { assistant } from './assistant/assistant'
import { auctions } from './auction/auction'
import { auctionMoney } from './auction/flows'
import { lotFiles } from './auction/lot_files'
import { auctionSales } from './auction/orders'
import { auctionPublishing } from './auction/publishing'
import { onSite } from './auction/service'
import { certifications } from './certification/certifications'
import { config } from './config'
import { bargains } from './enquiry/bargains'
import { buyersEnquiries } from './enquiry/enquiries'
import { sellersQuotations } from './enquiry/quotations'
import { fileHost } from './files/file_host'
import { picturesApi } from './files/pictures_api'
import { followedStores } from './listing/follows'
import { labels } from './listing/labels'
import { listings } from './listing/listings'
import { places } from './listing/places'
import { refreshing } from './listing/refresh'
import { mall } from './mall/mall'
import { addressBook } from './order/addresses'
import { cart } from './order/cart'
import { orderCreation } from './order/create'
import { orders } from './order/orders'
import { orderPayment } from './order/payment'
import { orderPictures } from './order/pictures'
import { orderSteps } from './order/steps'
import { personal } from './personal/personal'
import { prospecting } from './prospecting/companies'
import { mails } from './prospecting/mails'
import { plans } from './prospecting/plans'
import { priceIndex } from './prospecting/price_index'
import { shop } from './shop/shop'
import { banks } from './wallet/banks'
import { wallet } from './wallet/wallet'
import type { World } from './world/world'

/**
 * Each room answers the paths that its screens ask for; a new one joins by a line here. They start in this order, and some
 * bring what was there before today: the later ones tell of it and count its money.
 */
export const rooms: ((app: Hono, world: World) => void)[] = [
  config,
  account,
  members,
  fileHost,
  assistant,
  auctionMoney,
  auctions,
  auctionPublishing,
  auctionSales,
  lotFiles,
  picturesApi,
  mall,
  buyersEnquiries,
  sellersQuotations,
  bargains,
  certifications,
  mails,
  prospecting,
  plans,
  priceIndex,
  onSite,
  addressBook,
  cart,
  orderCreation,
  orderPayment,
  orderPictures,
  orderSteps,
  disputes,
  invoices,
  returns,
  orders,
  personal,
  listings,
  refreshing,
  followedStores,
  labels,
  places,
  shop,
  wallet,
  banks,
]
