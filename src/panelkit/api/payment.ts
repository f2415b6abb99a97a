/** Payment methods, and paying an order with its four outcomes. */
import { bool, fail, json, list, map, real, record, text, type Of } from '../../../values/record.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject, shown, type JsonObject } from '../http/json.ts';
import { check, endpoint } from './endpoint.ts';
import { decimal, snakeCase } from './fields.ts';

/**
 * A missing id or name becomes an empty string, and `checkout` refuses an empty method.
 */
const label = text.or('').reading(shown);
/**
 * Accepts numbers in strings, such as '2.5'. What cannot be parsed, such as 'abc', becomes 0 and
 * does not fail the list.
 */
const amount = real.or(0).reading((json) => decimal(json) ?? 0);

export const PaymentMethodModel = record(
  'PaymentMethodModel',
  {
    /** Pass this to `checkout` as the method. */
    id: label,
    name: label,
    handlingFeePercent: amount,
    icon: text.or(null),
    isAvailable: bool.or(true).reading((json) => json !== false),
    config: map(json).or(null),
    description: text.or(null),
    minAmount: amount,
    maxAmount: amount,
  },
  snakeCase,
);
export type PaymentMethodModel = Of<typeof PaymentMethodModel>;

/** The order is paid. */
const CheckoutPaid = record('CheckoutPaid', {});
/** To be shown as a QR code. */
const CheckoutQrCode = record('CheckoutQrCode', { data: text });
/** The page to pay on. */
const CheckoutRedirect = record('CheckoutRedirect', { url: text });
/**
 * Holds the panel's own words, a fixed fallback, or a description of a response that could not be
 * understood.
 */
const CheckoutFailed = record('CheckoutFailed', { message: text });

/**
 * Told apart by `$kind`. A payment the panel turns down in its response resolves as
 * CheckoutFailed, so callers must handle it besides a rejected promise.
 */
export type CheckoutOutcome =
  | Of<typeof CheckoutPaid>
  | Of<typeof CheckoutQrCode>
  | Of<typeof CheckoutRedirect>
  | Of<typeof CheckoutFailed>;

export class PaymentApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  getPaymentMethods(): Promise<readonly PaymentMethodModel[]> {
    const request = this.#http.get('/api/v1/user/order/getPaymentMethod');
    // Entries are kept as plain JSON at first, so that `methodOf` can still find the other fee
    // key. Null or missing data gives an empty list.
    return endpoint('获取支付方式失败: ', request, ({ data }) =>
      list(json)
        .read(data ?? [])
        .map(methodOf),
    );
  }

  /**
   * Being async, it turns a failed check into a rejection. Both checks come before the post, so
   * nothing is sent for an empty argument.
   */
  async checkout(tradeNo: string, method: string): Promise<CheckoutOutcome> {
    check(tradeNo !== '', 'tradeNo cannot be empty');
    check(method !== '', 'method cannot be empty (use payment_method id from getPaymentMethods)');
    const request = this.#http.post('/api/v1/user/order/checkout', { trade_no: tradeNo, method });
    return endpoint('提交支付失败: ', request, ({ success, message, type, data, reportMisfit }) => {
      // Must come before the type is looked at: a failed response may still carry type -1 with
      // data true, which would read as paid.
      if (!success) return CheckoutFailed({ message: message ?? 'The panel rejected the payment' });
      // The type may stand beside `data` or inside it. The inner object is taken just when there
      // is no outer type, so { type: 2, data: { a: 1 } } keeps its data whole.
      const outcome = this.#outcomeOf(type === null && isObject(data) ? data : { type, data });
      if (outcome.$kind === 'CheckoutFailed') reportMisfit('"data" does not fit "type"');
      return outcome;
    });
  }

  #outcomeOf({ type: sent, data = null }: JsonObject): CheckoutOutcome {
    const type = sent ?? 0;
    if (typeof type !== 'number' || !Number.isInteger(type)) fail('an integer type', type);
    // Compares with the boolean itself, so the string 'true' falls through to CheckoutFailed and
    // the order is not reported as paid.
    if (type === -1 && data === true) return CheckoutPaid();
    if (type === 0 && typeof data === 'string') return CheckoutQrCode({ data });
    if (type === 1 && typeof data === 'string') return CheckoutRedirect({ url: data });
    const message = `Unknown checkout response: type=${type}, data=${shown(data)}`;
    // The message quotes the panel's data and goes to the caller, so known secrets are hidden in
    // it first.
    return CheckoutFailed({ message: this.#http.secrets.hide(message) });
  }
}

/** Older panels use a different key for the fee. */
function methodOf(json: unknown): PaymentMethodModel {
  // `??` keeps a fee of 0 and turns to the second key just for null or undefined.
  const fee = isObject(json) ? (json.handling_fee_percent ?? json.fee_percent) : null;
  return PaymentMethodModel.read(isObject(json) ? { ...json, handling_fee_percent: fee } : json);
}
