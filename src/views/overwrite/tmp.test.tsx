/*
 * Walks the overwrite view through its pages once per look, taking a screenshot at each stop and
 * logging serious accessibility violations. It asserts nothing, so a run fails only when a step
 * throws or time runs out. Each run first seeds files, a profile, rules and scripts through the
 * bridge and a new store, then renders the view on that store. The order of the clicks matters:
 * each starts from the page that the previous step left open, and each `back` has to match a page
 * opened before.
 */
import axe from 'axe-core';
import type { ReactNode } from 'react';
import { test } from 'vitest';
import { page } from 'vitest/browser';
import { bridge } from '../../../bridge/client.ts';
import { connectCore } from '../../actions/connect/connect-core.ts';
import { scriptsActionProvider } from '../../actions/scripts-action.ts';
import { appPath } from '../../common/app-path.ts';
import { newStore } from '../../common/atoms.ts';
import { connectHost } from '../../component-host.ts';
import { appLocalizationsProvider, loadAppLocalizations } from '../../l10n/localizations.ts';
import { newProfile } from '../../models/profile.ts';
import { fromRuleText } from '../../models/rule-line.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { GlobalRules, ProfileAddedRules, ProfileCustomRules } from '../../providers/database/rules.ts';
import { ProxyGroups } from '../../providers/database/proxy-groups.ts';
import { ProxyGroup } from '../../models/profile-config.ts';
import { showPage } from '../show-page.testing.tsx';
import { OverwriteView } from './OverwriteView.tsx';

/**
 * `locale` picks the texts and the size sets the viewport, while `dark` and `textScale` reach
 * `showPage` as the theme. The two looks with a scale of 1.4 show how longer or larger text fits
 * the narrow width.
 */
const looks = [
  { name: 'light', width: 390, height: 844, dark: false, textScale: 1, locale: 'en' },
  { name: 'dark', width: 390, height: 844, dark: true, textScale: 1, locale: 'zh_CN' },
  { name: 'wide', width: 1200, height: 800, dark: true, textScale: 1, locale: 'en' },
  { name: 'ru14', width: 390, height: 844, dark: false, textScale: 1.4, locale: 'ru' },
  { name: 'ja14', width: 390, height: 844, dark: false, textScale: 1.4, locale: 'ja' },
];
const wait = (ms: number) => new Promise((r) => setTimeout(r, ms));
// VITE_LOOKS limits the run to the first looks: 1 runs only `light`, and leaving it unset runs all
// five.
test.each(looks.slice(0, Number(import.meta.env.VITE_LOOKS ?? 5)))(
  '$name',
  async ({ name, width, height, locale, ...theme }) => {
    // Comes first because the seeding below goes through the bridge.
    const host = await connectHost();
    await page.viewport(width, height);
    const store = newStore();
    const texts = await loadAppLocalizations(locale);
    store.set(appLocalizationsProvider, texts);
    // Written before the core is connected, so the files exist under both spellings by then.
    for (const f of [
      'GEOIP.metadb',
      'GEOIP.dat',
      'GEOSITE.dat',
      'ASN.mmdb',
      'geoip.metadb',
      'geoip.dat',
      'geosite.dat',
    ])
      await bridge.call('file.write', f, 'x');
    await connectCore(store);
    const profile = newProfile({ label: 'Sample' });
    // Defines the group Proxy, which some rules below target. The long name with a flag checks how
    // rows deal with wide text.
    const sample = `
proxies:
  - { name: Sample HTTP, type: http, server: 127.0.0.1, port: 1 }
  - { name: 🇭🇰 Hong Kong with quite a long name 1, type: socks5, server: 127.0.0.1, port: 2 }
proxy-groups:
  - { name: Proxy, type: select, proxies: [Sample HTTP, DIRECT] }
  - { name: Fastest, type: url-test, proxies: [Sample HTTP], url: 'http://a.example', interval: 300 }
proxy-providers: { one: { type: http, url: 'http://127.0.0.1:1/', path: ./one.yaml, interval: 3600 } }
rules:
  - DOMAIN-SUFFIX,example.com,Proxy
  - GEOIP,CN,DIRECT
  - MATCH,Proxy
`;
    // The file is in place before the profile is stored, so whatever reacts to the new profile can
    // already read it.
    await bridge.call('file.write', appPath.profile(profile.id), sample);
    await store.set(Profiles.putProfile, profile);
    // Covers a long domain, a target that the sample does not define, and a condition with nested
    // brackets. The profile gets all six rules, the global list only the first two.
    const lines = [
      'DOMAIN-SUFFIX,a.very.long.name.of.a.domain.example.org,DIRECT',
      'GEOIP,CN,REJECT',
      'DOMAIN,a.example,Unknown group',
      'IP-CIDR,10.0.0.0/8,MATCH',
      'SUB-RULE,(AND,((NETWORK,tcp))),sub',
      'DOMAIN-KEYWORD,news,Proxy',
    ];
    // Awaited one at a time, so that the rules are stored in this order.
    for (const line of lines) await store.set(ProfileAddedRules.putRule, profile.id, fromRuleText(line));
    for (const line of lines.slice(0, 2)) await store.set(GlobalRules.putRule, fromRuleText(line));
    for (const n of ['One', 'A much longer name for a script'])
      await store.get(scriptsActionProvider).save(null, n, 'x');
    let count = 0;
    const shot = async (id: string) => {
      // Gives page transitions time to end, so that the screenshot and the accessibility check see
      // a settled page.
      await wait(450);
      await page.screenshot({ path: `/work/main/dist/ow-shots/${id}-${name}.png` });
      const { violations } = await axe.run(document.body);
      // Logs at most three elements per violation, each cut to 200 characters; the test goes on
      // regardless.
      for (const v of violations)
        if (v.impact === 'serious' || v.impact === 'critical')
          console.log(
            name,
            id,
            v.id,
            v.nodes
              .slice(0, 3)
              .map((n) => n.html.slice(0, 200) + ' ' + (n.any[0]?.message ?? ''))
              .join('\n   '),
          );
      count++;
    };
    const { navigator } = await showPage(<OverwriteView profileId={profile.id} />, { store, theme });
    // A string has to match the whole button name. Patterns such as `^label` are for buttons whose
    // name goes on after the label.
    const button = (n: string | RegExp) => page.getByRole('button', { name: n, exact: true });
    await shot('standard');
    await button(texts.controlGlobalAddedRules).click();
    await shot('global');
    navigator.back();
    await button(texts.script).first().click();
    await shot('script');
    await button(texts.overwriteTypeCustom).first().click();
    await shot('custom-empty');
    await button(texts.quickFill).click();
    await button(texts.confirm).click();
    await shot('custom');
    // Has a member, Gone, that the sample does not define, and a name too long for its row. The
    // click on `/^Odd/` below depends on how this name starts.
    await store.set(
      ProxyGroups.putGroup,
      profile.id,
      ProxyGroup({
        name: 'Odd group with a very long name, longer than the row',
        type: 'URLTest',
        proxies: ['Gone', 'DIRECT'],
      }),
    );
    for (const line of lines) await store.set(ProfileCustomRules.putRule, profile.id, fromRuleText(line));
    await button(new RegExp(`^${texts.proxyGroup}`)).click();
    await shot('groups');
    await button(texts.add).last().click();
    await shot('group-new');
    // The pause after going back lets the closing page go before the next button is looked up.
    navigator.back();
    await wait(300);
    await button(/^Odd/).click();
    await shot('group-edit');
    await button(new RegExp(`^${texts.selectProxies}`))
      .first()
      .click();
    await shot('members');
    await button(texts.add).last().click();
    await shot('members-add');
    // Two steps back, from adding members to the member list to the group form, where the icon
    // button is.
    navigator.back();
    await wait(300);
    navigator.back();
    await wait(300);
    await button(new RegExp(`^${texts.icon}`)).click();
    await shot('icon');
    // Three steps back: icon, group form and group list, ending on the page with the rule button.
    navigator.back();
    await wait(300);
    navigator.back();
    await wait(300);
    navigator.back();
    await wait(300);
    await button(new RegExp(`^${texts.rule}`)).click();
    await shot('rules');
    await button(/^GEOIP/)
      .first()
      .click();
    await shot('rule-edit');
    await button(new RegExp(`^${texts.proxyType}`)).click();
    await shot('rule-type');
    navigator.back();
    await wait(300);
    await button(new RegExp(`^${texts.splitStrategy}`)).click();
    await shot('rule-target');
    // Gives the child count, inline height and rounded top of every list. It is logged before and
    // after scrolling, so the two lines show how the lists react.
    const report = () =>
      [...document.querySelectorAll('ul')]
        .map(
          (ul) =>
            ul.childElementCount + ' ' + ul.style.height + ' ' + Math.round(ul.getBoundingClientRect().top),
        )
        .join(' | ');
    console.log(innerHeight, report());
    // Climbs three levels from the last list in the document, so it depends on the elements
    // wrapped around that list.
    const scroller = [...document.querySelectorAll('ul')].at(-1)!.parentElement!.parentElement!
      .parentElement!;
    scroller.scrollTop = 5;
    await wait(200);
    console.log(scroller.className, report());
    await host.stop();
  },
  60000,
);
