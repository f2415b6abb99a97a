/** What the overwrite pages store: checked rules and proxy groups, or those of the configuration. */
import { action, Action } from '../../common/atoms.ts';
import { snowflake } from '../../common/ids.ts';
import { setProfileCustomData } from '../../database/bulk-writes.ts';
import { iconRecordsDao } from '../../database/icon-records-dao.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import type { ProxyGroup } from '../../models/profile-config.ts';
import type { Rule } from '../../models/rule.ts';
import { showMessage } from '../../navigation/messages.ts';
import { ProxyGroups } from '../../providers/database/proxy-groups.ts';
import { ProfileCustomRules } from '../../providers/database/rules.ts';
import { braskConfigProvider } from '../../providers/overwrite.ts';
import { safeRun } from '../safe-run.ts';

class OverwriteAction extends Action {
  /** Asks first. Replaces the profile's own groups and rules, both of them, with those of its configuration. */
  async quickFill(profileId: bigint): Promise<void> {
    if (!(await showMessage(currentAppLocalizations().confirmOverwriteTip))) return;
    await safeRun(async () => {
      const config = braskConfigProvider(profileId);
      const { status, value } = this.get(config);
      const { proxyGroups, rules } = status === 'fulfilled' ? value! : await this.set(config);
      await setProfileCustomData(profileId, proxyGroups, rules);
    });
  }

  /** Answers whether it was stored. Otherwise the user was told why. */
  async saveCustomRule(profileId: bigint, edited: Rule): Promise<boolean> {
    const rule = edited.ruleAction === 'MATCH' ? { ...edited, content: edited.ruleTarget } : edited;
    const problem = missingPart(rule);
    if (problem) return refuse(problem);
    return (await this.set(ProfileCustomRules.putRule, profileId, withId(rule))) === 'written';
  }

  /** Answers whether it was stored. Otherwise the user was told why. */
  async saveProxyGroup(profileId: bigint, group: ProxyGroup): Promise<boolean> {
    const texts = currentAppLocalizations();
    if (group.name === '') return refuse(texts.proxyGroupNameEmpty);
    const outcome = await this.set(ProxyGroups.putGroup, profileId, withId(group));
    return outcome === 'refused' ? refuse(texts.proxyGroupNameDuplicate) : outcome === 'written';
  }

  /** Addresses of icons that contain the text, those used last first. They are only suggestions: a failure gives none. */
  async usedIcons(text: string): Promise<readonly string[]> {
    return iconRecordsDao.urlLike(text).then(null, () => []);
  }
}

/** A new item has the id -1 until it is stored. */
const withId = <T extends { id: bigint }>(item: T): T =>
  item.id === -1n ? { ...item, id: snowflake.nextId() } : item;

function missingPart({ ruleAction, ruleProvider, content, subRule, ruleTarget }: Rule): string | null {
  const texts = currentAppLocalizations();
  if (ruleAction === 'RULE_SET' && !ruleProvider) return texts.proxyProvidersNotEmpty;
  if (ruleAction !== 'RULE_SET' && ruleAction !== 'MATCH' && !content) return texts.contentNotEmpty;
  if (ruleAction === 'SUB_RULE' && !subRule) return texts.subRuleNotEmpty;
  if (ruleAction !== 'SUB_RULE' && !ruleTarget) return texts.splitStrategyNotEmpty;
  return null;
}

function refuse(problem: string): false {
  void showMessage(problem, { cancelable: false });
  return false;
}

export const overwriteActionProvider = action(OverwriteAction);
