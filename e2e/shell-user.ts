/** Works the branded shell in the real page as a user does: by what is in reach, and by its name. */
import type { Locator, Page } from 'playwright-core';
import { interactive, newContext } from '../testing/open-page.ts';

export class ShellUser {
  readonly page: Page;
  /** All that the page and its workers printed. */
  readonly console: string[] = [];
  readonly pageErrors: Error[] = [];

  static async open(address: string, options?: Parameters<typeof newContext>[0]): Promise<ShellUser> {
    // With a clock, so that `tap` can skip ahead.
    const context = await newContext({ ...options, hasClock: true });
    const user = new ShellUser(await context.newPage());
    await user.page.goto(address);
    return user;
  }

  private constructor(page: Page) {
    this.page = page;
    page.on('console', (message) => this.console.push(message.text()));
    page.on('pageerror', (error) => this.pageErrors.push(error));
  }

  /** Not what is below the page or dialog on top, or in a hidden tab. */
  inReach(locator: Locator): Locator {
    return interactive(locator).filter({ visible: true });
  }

  button(name: string | RegExp): Locator {
    return this.inReach(this.page.getByRole('button', { name, exact: true }));
  }

  text(text: string | RegExp): Locator {
    return this.inReach(this.page.getByText(text)).first();
  }

  see(text: string | RegExp): Promise<void> {
    return this.text(text).waitFor();
  }

  /** Lets a second pass first, because the shell ignores what looks like a double tap. */
  async tap(name: string | RegExp): Promise<void> {
    await this.page.clock.fastForward(1000);
    await this.button(name).tap();
  }

  goTo(tab: '首页' | '节点' | '我的' | '设置'): Promise<void> {
    return this.inReach(
      this.page.getByRole('navigation').getByRole('button', { name: tab, exact: true }),
    ).tap();
  }

  fill(label: string, value: string): Promise<void> {
    return this.inReach(this.page.getByLabel(label, { exact: true })).fill(value);
  }

  /** Closes the page, sheet or dialog on top. */
  async back(): Promise<void> {
    const top = await this.page.locator('[data-surface]:not([inert], [inert] *)').last().elementHandle();
    await this.page.goBack();
    await this.page.waitForFunction((surface) => !surface!.isConnected, top);
  }

  async openSignIn(): Promise<void> {
    await this.goTo('首页');
    await this.tap(/^登录解锁全部功能/);
    await this.button('忘记密码？').waitFor();
  }

  /** Fills in and submits the sign-in form, which must be open. */
  async submitSignIn(email: string, password: string): Promise<void> {
    await this.fill('邮箱账号', email);
    await this.fill('密码', password);
    await this.tap('登录');
  }

  /** For an account with a plan; ends on the home tab, once the lines are there. */
  async signIn(email: string, password: string): Promise<void> {
    await this.openSignIn();
    await this.submitSignIn(email, password);
    await this.see('当前分组：');
  }

  async signOut(): Promise<void> {
    await this.goTo('我的');
    await this.tap('退出登录');
    await this.page.getByRole('dialog').getByRole('button', { name: '退出登录' }).tap();
    await this.button('登录 / 注册').waitFor();
  }

  async connect(): Promise<void> {
    await this.tap('未连接，点击连接');
    await this.button('已连接，点击断开').waitFor();
  }
}
