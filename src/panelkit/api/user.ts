/** The user's account: balances, limits and reminders. */
import { int64, kind, real, record, text, textOf, type Of } from '../../../values/record.ts';
import { ApiException } from '../exceptions.ts';
import type { HttpService } from '../http/http-service.ts';
import { endpoint } from './endpoint.ts';
import { epochSeconds, flag, snakeCase } from './fields.ts';

/** Sent as a number or a string. */
const anyText = kind<string>({ ...text, read: textOf });

/**
 * An account needs its email and uuid. Unlike plan prices, the balances are not converted: 1050
 * stays 1050 and means 10.50. The uuid is marked secret, so an error names the field without
 * saying what was found there.
 */
export const UserModel = record(
  'UserModel',
  {
    email: text,
    transferEnable: real.or(0),
    lastLoginAt: epochSeconds.or(null),
    createdAt: epochSeconds.or(null),
    banned: flag.or(false),
    remindExpire: flag.or(true),
    remindTraffic: flag.or(true),
    expiredAt: epochSeconds.or(null),
    /** Both balances in hundredths of the currency unit. */
    balance: real.or(0),
    commissionBalance: real.or(0),
    planId: int64.or(null),
    discount: real.or(null),
    commissionRate: real.or(null),
    telegramId: anyText.or(null),
    uuid: text.secret(),
    avatarUrl: text.or(''),
  },
  snakeCase,
);
export type UserModel = Of<typeof UserModel>;

export class UserApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  getUserInfo(): Promise<UserModel> {
    return endpoint('获取用户信息失败: ', this.#http.get('/api/v1/user/info'), ({ data }) => {
      // There is no meaningful empty account, since email and uuid have no defaults. Null data
      // therefore ends the call, where the plan list would read it as empty.
      if (data === null) throw new ApiException('User info response missing data field');
      return UserModel.read(data);
    });
  }
}
