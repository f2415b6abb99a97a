/** Sign in, register, ask for an e-mail code, reset the password. None of them needs a session or opens one. */
import { bool, json, map, record, text } from '../../../values/record.ts';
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

  /** Answers the token, which the caller stores to open a session. */
  login(email: string, password: string): Promise<SdkResult<string>> {
    return outcome('auth.login', async () => {
      check(email !== '', 'email cannot be empty');
      check(
        password.length >= 8,
        'password must be at least 8 characters (backend AuthLogin:18 strict check)',
      );
      const { authData, token } = await endpoint('Login failed: ', async () => {
        const path = '/api/v1/passport/auth/login';
        const { data } = await this.#http.post(path, { email, password }, 'always');
        if (!isObject(data)) throw new ApiException('Login response data field is not an object');
        return LoginData.read(data);
      });
      const answer = authData ?? token;
      if (!answer) throw new ApiException('Login response empty', 200);
      return answer;
    });
  }

  /** Answers whether the panel has signed the new user in; a false may still be a new account. */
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
      const { data } = await endpoint('Register failed: ', () =>
        this.#http.post('/api/v1/passport/auth/register', {
          email,
          password,
          ...(emailCode && { email_code: emailCode }),
        }),
      );
      return data !== null && map(json).read(data).has('token');
    });
  }

  /** Answers whether the code was sent. */
  sendEmailVerifyCode(email: string): Promise<SdkResult<boolean>> {
    return outcome('auth.sendEmailVerifyCode', async () => {
      check(email !== '', 'email cannot be empty');
      return endpoint('发送邮箱验证码失败: ', async () => {
        const { data } = await this.#http.post('/api/v1/passport/comm/sendEmailVerify', { email });
        return data !== null && bool.read(data);
      });
    });
  }

  /** Answers whether the password was changed. Unlike the others it throws its failures. */
  async resetPassword(email: string, emailCode: string, password: string): Promise<boolean> {
    check(email !== '', 'email cannot be empty');
    check(password.length >= 8, 'password must be at least 8 characters');
    check(isCode(emailCode), 'emailCode must be exactly 6 digits');
    const { success } = await endpoint('重置密码失败: ', () =>
      this.#http.post('/api/v1/passport/auth/forget', { email, password, email_code: emailCode }),
    );
    return success;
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
