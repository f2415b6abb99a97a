/** Invite codes, the commission they earned, and transferring or withdrawing it. Amounts are in cents. */
import { bool, int, int64, kind, list, real, record, text, type Of } from '../../../values/record.ts';
import { ApiException, NetworkException } from '../exceptions.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { check, endpoint, pageItems } from './endpoint.ts';
import { epochSeconds, snakeCase } from './fields.ts';

const InviteCodeModel = record(
  'InviteCodeModel',
  {
    userId: int64,
    code: text,
    /** How often its link was opened. */
    pv: int,
    status: bool,
    createdAt: epochSeconds,
    updatedAt: epochSeconds,
  },
  snakeCase,
);
type InviteCodeModel = Of<typeof InviteCodeModel>;

export const InviteInfoModel = record('InviteInfoModel', {
  codes: list(InviteCodeModel),
  /** By position: invited users, commission earned, commission pending, rate in per cent. */
  stat: list(int),
});
export type InviteInfoModel = Of<typeof InviteInfoModel>;

export const CommissionDetailModel = record(
  'CommissionDetailModel',
  { id: int64, orderAmount: int, tradeNo: text, getAmount: int, createdAt: epochSeconds },
  snakeCase,
);
export type CommissionDetailModel = Of<typeof CommissionDetailModel>;

/** The panel sends the inverse: whether withdrawals are closed. */
const isOpen = kind<boolean>({
  ...bool,
  read: (json) => int.read(json) === 0,
  write: (value) => (value ? 0 : 1),
});

export const SystemConfig = record(
  'SystemConfig',
  {
    withdrawMethods: list(text),
    withdrawEnabled: isOpen.as('withdraw_close'),
    currency: text,
    currencySymbol: text,
  },
  snakeCase,
);
export type SystemConfig = Of<typeof SystemConfig>;

const infoPath = '/api/v1/user/invite/fetch';

export class InviteApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** Wraps every failure in an `ApiException`, including network and auth failures, which become its `cause`. */
  getInviteInfo(): Promise<InviteInfoModel> {
    const request = this.#http.get(infoPath).catch((error: unknown) => {
      throw Object.assign(new ApiException(`Fetch invite codes failed: ${String(error)}`), { cause: error });
    });
    return endpoint('Fetch invite codes failed: ', request, ({ data }) => {
      if (data === null) throw new ApiException('Invite info response missing data field');
      return InviteInfoModel.read(data);
    });
  }

  /** Generates a new code, and returns the first one in the panel's list. */
  async generateInviteCode(): Promise<string> {
    const prefix = 'Generate invite code failed: ';
    await endpoint(prefix, this.#http.get('/api/v1/user/invite/save', 'unsent'), ({ data }) => {
      if (data !== true) throw new ApiException('Generate invite code failed');
    });
    return endpoint(prefix, this.#http.get(infoPath).catch(afterSending), ({ data }) => {
      const [first] = InviteInfoModel.read(data).codes;
      if (!first) throw new ApiException('No invite code found after generation');
      return first.code;
    });
  }

  getCommissionDetails(current: number, pageSize: number): Promise<readonly CommissionDetailModel[]> {
    const request = this.#http.get(`/api/v1/user/invite/details?current=${current}&page_size=${pageSize}`);
    return endpoint('Fetch commission details failed: ', request, ({ data }) =>
      list(CommissionDetailModel).read(pageItems(data)),
    );
  }

  getSystemConfig(): Promise<SystemConfig> {
    return endpoint('获取系统配置失败: ', this.#http.get('/api/v1/user/comm/config'), ({ data }) => {
      if (!isObject(data)) throw new ApiException('系统配置响应缺少 data 字段');
      return SystemConfig.read(data);
    });
  }

  async getWithdrawMethods(): Promise<readonly string[]> {
    return (await this.getSystemConfig()).withdrawMethods;
  }

  /** Moves commission to the balance; fractions of a cent are truncated. Returns false if the panel rejects it. */
  async transferCommission(amount: number): Promise<boolean> {
    check(amount > 0, `amount must be positive (cents), got ${real.text(amount)}`);
    const cents = Math.trunc(amount);
    check(cents > 0, `transfer amount must be positive (cents), got ${cents}`);
    const request = this.#http.post('/api/v1/user/transfer', { transfer_amount: cents });
    return endpoint('划转佣金失败: ', request, ({ data }) => data === true);
  }

  /** Returns false if the panel rejects it. */
  async withdrawCommission(method: string, account: string): Promise<boolean> {
    check(method !== '', 'method cannot be empty');
    check(account !== '', 'account cannot be empty');
    const withdrawal = { withdraw_method: method, withdraw_account: account };
    const request = this.#http.post('/api/v1/user/ticket/withdraw', withdrawal);
    return endpoint('提现申请失败: ', request, ({ data }) => data === true);
  }
}

/** The code already exists, so clear `neverSent`: the caller must not retry the whole call. */
function afterSending(error: unknown): never {
  if (!(error instanceof NetworkException)) throw error;
  const { message, statusCode, failure } = error;
  throw new NetworkException(message, { statusCode, failure });
}
