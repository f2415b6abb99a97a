/*
 * Renders the configuration pages in several looks, takes a screenshot of each and runs the axe
 * accessibility checks on it. Each look gets its own host and store, filled with sample rules and
 * SSIDs before the first page is shown; the pages then share that store and are mounted one after
 * another. The findings go to the console and are not asserted, so a run fails when a step throws
 * or the time limit passes.
 */
import axe from 'axe-core';
import { test } from 'vitest';
import { page } from 'vitest/browser';
import { connectHost } from '../../component-host.ts';
import { newStore } from '../../common/atoms.ts';
import { loadAppLocalizations, appLocalizationsProvider } from '../../l10n/localizations.ts';
import { GlobalRules } from '../../providers/database/rules.ts';
import { excludeSSIDsProvider } from '../../providers/settings.ts';
import { fromRuleText } from '../../models/rule-line.ts';
import { AddOrEditRuleDialog } from '../overwrite/rules/AddOrEditRuleDialog.tsx';
import { showPage } from '../show-page.testing.tsx';
import { AddedRulesView } from './AddedRulesView.tsx';
import { ConfigView } from './ConfigView.tsx';
import { DnsListView } from './DnsListView.tsx';
import { NetworkListView } from './NetworkListView.tsx';
import { OnDemandView } from './OnDemandView.tsx';
import { PortDialog } from './PortDialog.tsx';
import { AdvancedConfigView } from './AdvancedConfigView.tsx';
import { ScriptsView } from './ScriptsView.tsx';
import { scriptsActionProvider } from '../../actions/scripts-action.ts';
import { ResourcesView } from './ResourcesView.tsx';

/**
 * The keys become the first part of the screenshot names and pick out 'config' for the extra
 * dialogs.
 */
const pages = {
  config: <ConfigView />,
  network: <NetworkListView />,
  dns: <DnsListView />,
  ondemand: <OnDemandView />,
  rules: <AddedRulesView />,
  advanced: <AdvancedConfigView />,
  scripts: <ScriptsView />,
  resources: <ResourcesView />,
};
/**
 * `name` ends the file name and also decides about the sample scripts; the larger text scale shows
 * where longer labels wrap or overflow.
 */
const looks = [
  { name: 'light', width: 390, height: 844, dark: false, textScale: 1, locale: 'en' },
  { name: 'dark', width: 390, height: 844, dark: true, textScale: 1, locale: 'zh_CN' },
  { name: 'wide', width: 1200, height: 800, dark: true, textScale: 1, locale: 'en' },
  { name: 'ru14', width: 390, height: 844, dark: false, textScale: 1.4, locale: 'ru' },
  { name: 'ja14', width: 390, height: 844, dark: false, textScale: 1.4, locale: 'ja' },
];
// The fixed waits of one look add up to 8 × 300 ms for the pages and 2 × 500 ms for the dialogs,
// 3.4 seconds in all, before screenshots and checks; the test therefore sets its own limit of
// 60000 ms.
test.each(looks)(
  '$name',
  async ({ name, width, height, locale, ...theme }) => {
    const host = await connectHost();
    await page.viewport(width, height);
    const store = newStore();
    // Loaded before any page is mounted, so no page is first drawn in another language.
    store.set(appLocalizationsProvider, await loadAppLocalizations(locale));
    store.set(excludeSSIDsProvider, ['Home', 'The Wi-Fi of my neighbours 5G', 'Office']);
    // The samples include a very long domain, to show how a row copes with it. Each write is
    // awaited, so the rules go in one at a time in this order.
    for (const line of [
      'DOMAIN-SUFFIX,a.very.long.name.of.a.domain.example.org,DIRECT',
      'GEOIP,CN,REJECT',
      'DOMAIN,a.example,Proxy group',
      'IP-CIDR,10.0.0.0/8,MATCH',
    ])
      await store.set(GlobalRules.putRule, fromRuleText(line));
    // The look 'light' adds no scripts, which leaves its script page to show the empty state.
    if (name !== 'light')
      for (const n of ['One', 'A much longer name for a script'])
        await store.get(scriptsActionProvider).save(null, n, 'x');
    for (const [id, content] of Object.entries(pages)) {
      const { screen, navigator } = await showPage(content, { store, theme });
      // Gives the page time to settle, so that the picture and the check see the same finished
      // state.
      await new Promise((r) => setTimeout(r, 300));
      await page.screenshot({ path: `/work/main/dist/config-shots/${id}-${name}.png` });
      const { violations } = await axe.run(document.body);
      // Findings of lower impact are dropped; of the rest, at most three elements are printed,
      // each cut to 150 characters.
      for (const v of violations)
        if (v.impact === 'serious' || v.impact === 'critical')
          console.log(
            name,
            id,
            v.id,
            v.nodes
              .slice(0, 3)
              .map((n) => n.html.slice(0, 150) + ' ' + (n.any[0]?.message ?? ''))
              .join('\n   '),
          );
      // The dialogs are opened over one page per look, which is enough to picture each of them
      // once.
      if (id === 'config') {
        for (const [dialog, d] of Object.entries({
          port: <PortDialog />,
          rule: <AddOrEditRuleDialog rule={fromRuleText('GEOIP,CN,Proxy')} />,
        })) {
          // The result is not awaited, because the following steps need the dialog to be open.
          void navigator.push({ surface: 'dialog', content: d });
          await new Promise((r) => setTimeout(r, 100));
          // Unfolds the collapsed part of the port dialog, so that its further fields are pictured
          // and checked too.
          if (dialog === 'port') (document.querySelector('[aria-expanded]') as HTMLElement).click();
          await new Promise((r) => setTimeout(r, 300));
          await page.screenshot({ path: `/work/main/dist/config-shots/${dialog}-${name}.png` });
          const { violations } = await axe.run(document.body);
          for (const v of violations)
            if (v.impact === 'serious' || v.impact === 'critical')
              console.log(
                name,
                dialog,
                v.id,
                v.nodes
                  .slice(0, 3)
                  .map((n) => n.html.slice(0, 150) + ' ' + (n.any[0]?.message ?? ''))
                  .join('\n   '),
              );
          // Closes the dialog and waits, so that it is gone before the next one opens.
          navigator.back();
          await new Promise((r) => setTimeout(r, 100));
        }
      }
      // The check covers the whole body, so a page left mounted would show up in the findings of
      // the next.
      await screen.unmount();
    }
    await host.stop();
  },
  60000,
);
