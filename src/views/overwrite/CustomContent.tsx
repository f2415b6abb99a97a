/** The counts of a profile's custom proxy groups and rules, links to their editors, and quick fill. */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { overwriteActionProvider } from '../../actions/profiles/overwrite-action.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { proxyGroupsCountProvider, proxyGroupsProvider } from '../../providers/database/proxy-groups.ts';
import { customRulesCountProvider, profileCustomRulesProvider } from '../../providers/database/rules.ts';
import { InfoHeader } from '../../widgets/card/InfoHeader.tsx';
import { Button } from '../../widgets/control/Button.tsx';
import { MoreActionButton } from '../../widgets/list/CommonSelectedListItem.tsx';
import { CustomProxyGroupsView } from './groups/CustomProxyGroupsView.tsx';
import { useProfileConfig, useProfileId } from './ProfileIdProvider.tsx';
import { CustomRulesView } from './rules/CustomRulesView.tsx';
import css from './CustomContent.module.css';

/**
 * Reads the two counts once and uses them twice: as the numbers beside the links, and to tell
 * QuickFill what is still empty.
 */
export function CustomContent() {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  const show = useShow();
  // A count that is not available becomes -1 and not 0. QuickFill is told about emptiness by `!==
  // 0`, so the banner cannot flash up for a profile whose count has yet to arrive; only a real 0
  // counts as empty.
  const groupsCount = useAtomValue(proxyGroupsCountProvider(profileId)) ?? -1;
  const rulesCount = useAtomValue(customRulesCountProvider(profileId)) ?? -1;
  // Preload the data for the editors opened from here.
  useAtomValue(proxyGroupsProvider(profileId));
  useAtomValue(profileCustomRulesProvider(profileId));
  // The editors save their own changes, so the promise of the page's result is dropped on purpose.
  const open = (content: ReactNode) => void show({ surface: 'page', content });
  return (
    <>
      <section className={css.content}>
        <InfoHeader info={{ label: texts.custom }} />
        <MoreActionButton
          label={texts.proxyGroup}
          trailing={<Count value={groupsCount} />}
          onPressed={() => open(<CustomProxyGroupsView profileId={profileId} />)}
        />
        <MoreActionButton
          label={texts.rule}
          trailing={<Count value={rulesCount} />}
          onPressed={() => open(<CustomRulesView profileId={profileId} />)}
        />
      </section>
      <QuickFill hasGroups={groupsCount !== 0} hasRules={rulesCount !== 0} />
    </>
  );
}

const Count = ({ value }: { value: number }) => <span className={css.count}>{value}</span>;

/** Shown while the custom groups or rules are empty and the profile's configuration has some. */
function QuickFill({ hasGroups, hasRules }: { hasGroups: boolean; hasRules: boolean }) {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  const action = useAtomValue(overwriteActionProvider);
  // What the profile's own configuration contains, as opposed to the custom entries that the two
  // flags describe.
  const { proxyGroups, rules } = useProfileConfig();
  // Each half means "nothing to fill" for one kind, and the banner is hidden only if both hold.
  // With no custom groups but 2 in the configuration, the first half is false and the banner
  // shows, even if custom rules exist. With no custom groups and none in the configuration, that
  // half is true and the rules decide.
  if ((hasGroups || proxyGroups.length === 0) && (hasRules || rules.length === 0)) return null;
  // Pressing the button changes no state here. The banner goes away when the stored counts change,
  // so a cancelled fill leaves it in place.
  return (
    <div className={css.banner}>
      <span>{texts.configDataDetected}</span>
      <Button type="tonal" isCompact onPressed={() => void action.quickFill(profileId)}>
        {texts.quickFill}
      </Button>
    </div>
  );
}
