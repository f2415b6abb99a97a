/** The provider's data, and what a new one starts with. Money is in cents, times are in seconds since 1970. */
import { randomBytes } from 'node:crypto';
import { connectTutorial, plans, troubleTutorial, welcomeNotice } from './content.ts';

export interface Account {
  email: string;
  password: string;
  uuid: string;
  /** Opens the subscription without a login. */
  subscribeToken: string;
  balance: number;
  commission: number;
  planId: number | null;
  expiredAt: number | null;
  upload: number;
  download: number;
  inviteCodes: { code: string; pv: number; createdAt: number }[];
  earnings: { id: number; orderAmount: number; tradeNo: string; getAmount: number; createdAt: number }[];
}

export interface Plan {
  id: number;
  name: string;
  content: string;
  gigabytes: number;
  /** By period key. */
  prices: Record<string, number>;
}

export interface Order {
  account: Account;
  tradeNo: string;
  plan: Plan;
  period: string;
  /** Still to be paid. */
  total: number;
  /** The payment method's fee, on top of the total; known from the checkout on. */
  fee?: number;
  fromBalance: number;
  discount: number;
  status: OrderStatus;
  createdAt: number;
}

export const orderStatus = { pending: 0, processing: 1, cancelled: 2, completed: 3, discounted: 4 } as const;
type OrderStatus = (typeof orderStatus)[keyof typeof orderStatus];

export interface Coupon {
  code: string;
  name: string;
  /** 1 takes off cents, 2 per cent. */
  type: 1 | 2;
  value: number;
  endedAt: number;
}

export const now = () => Math.floor(Date.now() / 1000);
export const day = 86_400;
export const gigabyte = 2 ** 30;

/** No mail is sent, so everybody gets the same code. */
export const emailCode = '123456';

export function newAccount(email: string, part: Partial<Account> = {}): Account {
  const id = crypto.randomUUID();
  return {
    email,
    password: 'password',
    uuid: id,
    subscribeToken: id.replaceAll('-', ''),
    balance: 0,
    commission: 0,
    planId: null,
    expiredAt: null,
    upload: 0,
    download: 0,
    inviteCodes: [],
    earnings: [],
    ...part,
  };
}

export function newPanelData() {
  const anna = newAccount('anna@example.com', {
    balance: 1050,
    commission: 25_000,
    planId: 1,
    expiredAt: now() + 90 * day,
    upload: gigabyte,
    download: 7 * gigabyte,
    inviteCodes: [{ code: 'ANNA2024', pv: 7, createdAt: now() - 30 * day }],
    earnings: [
      { id: 1, orderAmount: 1500, tradeNo: '2024010100001', getAmount: 300, createdAt: now() - 5 * day },
    ],
  });
  return {
    /** Encrypts the bootstrap document and the subscription; base64. */
    key: randomBytes(32).toString('base64'),
    accounts: [anna, newAccount('boris@example.com')],
    /** By the token of the login. */
    sessions: new Map<string, Account>(),
    /** When each e-mail address was sent a code that it has not used yet. */
    codesSent: new Map<string, number>(),
    plans: structuredClone(plans) as Plan[],
    coupons: [
      { code: 'HALF', name: '五折', type: 2, value: 50, endedAt: now() + 30 * day },
      { code: 'OLD', name: '旧券', type: 1, value: 500, endedAt: now() - day },
    ] as Coupon[],
    orders: [] as Order[],
    payments: [
      { id: 1, name: '扫码支付', payment: 'qr', icon: null, handling_fee_percent: '2.5' },
      { id: 2, name: '网页支付', payment: 'page', icon: null, handling_fee_percent: null },
    ],
    withdrawals: [] as { account: Account; amount: number; method: string; to: string }[],
    notices: [
      { id: 1, title: '欢迎', content: welcomeNotice, show: 1, tags: ['公告'], created_at: now() - day },
      { id: 2, title: '草稿', content: '', show: 0, tags: null, created_at: now() },
    ],
    articles: [
      { id: 1, category: '官方客户端', title: '安卓教程', body: connectTutorial, updated_at: now() },
      { id: 2, category: '常见问题', title: '无法连接', body: troubleTutorial, updated_at: now() },
    ],
    settings: {
      tos_url: null,
      is_email_verify: 1,
      is_invite_force: 0,
      email_whitelist_suffix: ['example.com', 'example.org'],
      is_captcha: 0,
      app_description: '测试面板',
      logo: null,
    },
    withdrawMethods: ['支付宝', 'USDT'],
    /** The update feed. The app offers the update when `version_code` is above its own; null announces nothing. */
    version: { version_code: 32, version_name: '0.0.1', changelog: '修复已知问题', force: false } as
      | object
      | null,
    shareLink: {
      enabled: true,
      primary_url: 'https://share.example/a',
      backup_url: 'https://share.example/b',
    },
  };
}

export type PanelData = ReturnType<typeof newPanelData>;
