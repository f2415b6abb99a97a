/** Sign in, register, request an e-mail code, reset the password. None of them needs or opens a session. */
import { bool, record, text } from '../../../values/record.ts';
import { ApiException } from '../exceptions.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { sdkErrorOf, type SdkResult } from '../result.ts';
import { check, endpoint } from './endpoint.ts';
import { snakeCase } from './fields.ts';

const LoginData = record(
  'LoginData',
  { authData: text.or(null).secret(), token: text.or(null).secret() },
  snakeCase,
);

export class AuthApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** Returns the token, which the caller stores to open a session. */
  login(email: string, password: string): Promise<SdkResult<string>> {
    return outcome('auth.login', async () => {
      check(email !== '', 'email cannot be empty');
      check(
        password.length >= 8,
        'password must be at least 8 characters (backend AuthLogin:18 strict check)',
      );
      const request = this.#http.post('/api/v1/passport/auth/login', { email, password });
      return endpoint('Login failed: ', request, ({ data }) => {
        if (!isObject(data)) throw new ApiException('Login response data field is not an object');
        const { authData, token } = LoginData.read(data);
        const sessionToken = authData ?? token;
        if (!sessionToken) throw new ApiException('Login response empty', 200);
        return sessionToken;
      });
    });
  }

  /** Returns whether the panel signed the new user in. The account may have been created even if it is false. */
  register(email: string, password: string, emailCode = ''): Promise<SdkResult<boolean>> {
    return outcome('auth.register', async () => {
      check(
        password.length >= 8,
        'password must be at least 8 characters (backend AuthRegister:18 strict check)',
      );
      check(email !== '', 'email cannot be empty');
      check(
        emailCode === '' || isCode(emailCode),
        'emailCode must be exactly 6 digits (backend RegisterService:86 strict check)',
      );
      const request = this.#http.post('/api/v1/passport/auth/register', {
        email,
        password,
        ...(emailCode && { email_code: emailCode }),
      });
      return endpoint('Register failed: ', request, ({ data }) => isObject(data) && 'token' in data);
    });
  }

  /** Returns whether the code was sent. */
  sendEmailVerifyCode(email: string): Promise<SdkResult<boolean>> {
    return outcome('auth.sendEmailVerifyCode', async () => {
      check(email !== '', 'email cannot be empty');
      const request = this.#http.post('/api/v1/passport/comm/sendEmailVerify', { email });
      return endpoint('发送邮箱验证码失败: ', request, ({ data }) => data !== null && bool.read(data));
    });
  }

  /** Returns whether the password was changed. Unlike the other calls, it throws on failure. */
  async resetPassword(email: string, emailCode: string, password: string): Promise<boolean> {
    check(email !== '', 'email cannot be empty');
    check(password.length >= 8, 'password must be at least 8 characters');
    check(isCode(emailCode), 'emailCode must be exactly 6 digits');
    const reset = { email, password, email_code: emailCode };
    const request = this.#http.post('/api/v1/passport/auth/forget', reset);
    return endpoint('重置密码失败: ', request, ({ success }) => success);
  }
}

async function outcome<T>(operation: string, call: () => Promise<T>): Promise<SdkResult<T>> {
  try {
    return { ok: true, value: await call() };
  } catch (error) {
    return { ok: false, error: sdkErrorOf(error, operation) };
  }
}

const isCode = (code: string) => /^[0-9]{6}$/.test(code);
