/**
 * What differs from one backend, store or vendor account to another. Every value can be given at build time as an
 * environment variable; without any, the app talks to the sandbox that serves it.
 */
const env: ImportMetaEnv = import.meta.env ?? {} // the sandbox reads this file too, outside of any build

export const settings = {
  /** Host names, without scheme. Empty: the host that serves the app. */
  webHost: env.VITE_WEB_HOST ?? '',
  aiHost: env.VITE_AI_HOST ?? '',
  fileHost: env.VITE_FILE_HOST ?? '',

  /** Text files on the web host: feature switches and prices, forbidden words. */
  remoteConfig: env.VITE_REMOTE_CONFIG ?? '/static/js/libs/app.js',
  forbiddenWords: env.VITE_FORBIDDEN_WORDS ?? '/static/js/libs/forbiddenWord.js',
  /** The mall's home: goods and stores that the marketplace puts first, and a manual offered for download. */
  designatedGoods: env.VITE_DESIGNATED_GOODS ?? '/static/js/libs/designatedGoods.js',
  recommendedStores: env.VITE_RECOMMENDED_STORES ?? '/static/js/libs/recommendedStores.js',
  /** On the file host: the stores of the screen that recommends some. */
  storesToVisit: env.VITE_STORES_TO_VISIT ?? '/static/stores_to_visit.json',
  selectionGuide: env.VITE_SELECTION_GUIDE ?? '/resources/xxsc.pdf',

  /** Tells the device's public address, which WeChat Pay wants for some purchases. Empty: the web host does. */
  ipAddressService: env.VITE_ADDRESS_SERVICE ?? '',

  /** The app's page in the app store. */
  appStorePage: env.VITE_STORE_PAGE ?? '/store',

  /** What the screen for trying WeChat shares. */
  sharedWords: env.VITE_SHARED_WORDS ?? 'Kalvo：电子元器件，询价到收货都在这里',

  /** The mini program in which a shared store opens: its id, its edition, and the page for those who lack WeChat. */
  miniProgram: {
    id: env.VITE_MINI_PROGRAM ?? 'gh_kalvo',
    type: Number(env.VITE_MINI_PROGRAM_TYPE ?? 2),
    page: env.VITE_MINI_PROGRAM_PAGE ?? 'https://kalvo.example',
  },

  /** Who runs the marketplace, and how he is reached. */
  operator: env.VITE_OPERATOR ?? '深圳市卡沃网络科技有限公司',
  operatorAddress: env.VITE_OPERATOR_ADDRESS ?? '深圳市福田区芯桥路18号云栈大厦12层',
  /** Where agreements are taken as signed: its courts decide. */
  signingPlace: env.VITE_SIGNING_PLACE ?? '广东省深圳市福田区',
  servicePhone: env.VITE_SERVICE_PHONE ?? '400-000-2026',
  serviceEmail: env.VITE_SERVICE_EMAIL ?? 'service@kalvo.example',
  /** On the web host: the code by which WeChat finds the customer service. */
  serviceQrCode: env.VITE_SERVICE_CODE ?? '/static/img/service_code.png',
  icpNumber: env.VITE_ICP_NUMBER ?? '粤ICP备00000000号-1A',
  icpSite: env.VITE_ICP_SITE ?? 'https://beian.miit.gov.cn',

  /** The bank that keeps the e-accounts. */
  bank: env.VITE_BANK ?? '南湾银行',
  bankPhone: env.VITE_BANK_PHONE ?? '400-000-9000',

  /** Auctions: the parameters that say how late a bid puts the end off, when deposits stop, and how soon one is found. */
  lateBidsParameter: env.VITE_LATE_BIDS ?? '439474201711742976',
  depositStopParameter: env.VITE_DEPOSIT_STOP ?? '439474201708204032',
  depositFoundParameter: env.VITE_DEPOSIT_FOUND ?? '443710872339877888',
  /** And for their sellers: how long before bidding a lot is put up, how long it may last, in how many minutes to deliver. */
  shelfLeadParameter: env.VITE_SHELF_LEAD ?? '439474201708072960',
  shelfDurationsParameter: env.VITE_SHELF_DURATIONS ?? '439782388218855424',
  deliveryTimeParameter: env.VITE_DELIVERY_TIME ?? '439711268799778816',
  /** How long before it the platform's people can still be sent to see a lot, with its buyer and for him. */
  accompaniedStopParameter: env.VITE_ACCOMPANIED_STOP ?? '469505333790629888',
  viewingStopParameter: env.VITE_VIEWING_STOP ?? '469873710207983616',
  /** Yuan for one yuan, US dollar, Hong Kong dollar and Taiwan dollar: by them a deposit in yuan is suggested. */
  exchangeRates: (env.VITE_EXCHANGE_RATES ?? '1,6.9011,0.8848,0.2185').split(',').map(Number),
  /** The branch at which deposits are received. */
  depositBank: env.VITE_DEPOSIT_BANK ?? '南湾银行深圳芯桥支行',

  /** Where the partners for notifications tell what they do with a user's data. */
  getuiPrivacy: env.VITE_GETUI_PRIVACY ?? 'https://docs.getui.com/privacy/',
  xiaomiPrivacy: env.VITE_XIAOMI_PRIVACY ?? 'https://dev.mi.com/',
  oppoPrivacy: env.VITE_OPPO_PRIVACY ?? 'https://open.oppomobile.com/',

  /** Public numbers for complaints of consumers and for reports of fraud. */
  consumerPhone: env.VITE_CONSUMER_PHONE ?? '12315',
  fraudPhone: env.VITE_FRAUD_PHONE ?? '12321',

  /** Shared with the server: what is taken off its time to prove that a WeChat sign-in comes from the app. */
  wechatProof: Number(env.VITE_WECHAT_PROOF ?? 20_260_101),

  /** Names of the vendors' plugins in the phone shells. */
  attributionPlugin: env.VITE_ATTRIBUTION_PLUGIN ?? 'Attribution',
  carrierPlugin: env.VITE_CARRIER_PLUGIN ?? 'CarrierSignIn',
  wechatPlugin: env.VITE_WECHAT_PLUGIN ?? 'WeChat',
}

/** Without a backend of its own the app runs on its sandbox, which may be spoken to about things no real server knows. */
export const isOnSandbox = !settings.webHost
