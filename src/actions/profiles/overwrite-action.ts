/** Saves for the overwrite pages: validated rules and proxy groups, or a copy of the configuration's. */
import { action, Action } from '../../common/atoms.ts';
import { snowflake } from '../../common/ids.ts';
import { setProfileCustomData } from '../../database/bulk-writes.ts';
import { iconRecordsDao } from '../../database/icon-records-dao.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import type { ProxyGroup } from '../../models/proxy-group.ts';
import { isKnownAction, type Rule } from '../../models/rule.ts';
import { showMessage } from '../../navigation/messages.ts';
import { ProxyGroups } from '../../providers/database/proxy-groups.ts';
import { ProfileCustomRules } from '../../providers/database/rules.ts';
import { braskConfigProvider } from '../../providers/overwrite.ts';
import { safeRun } from '../safe-run.ts';

class OverwriteAction extends Action {
  /** After confirmation, replaces both the custom groups and the custom rules with those of the configuration. */
  async quickFill(profileId: bigint): Promise<void> {
    if (!(await showMessage(currentAppLocalizations().confirmOverwriteTip))) return;
    await safeRun(async () => {
      const config = braskConfigProvider(profileId);
      const { status, value } = this.get(config);
      const { proxyGroups, rules } = status === 'fulfilled' ? value! : await this.set(config);
      await setProfileCustomData(profileId, proxyGroups, rules);
    });
  }

  /** Returns whether it was stored. If not, the user has been shown why. */
  async saveCustomRule(profileId: bigint, edited: Rule): Promise<boolean> {
    const rule = edited.ruleAction === 'MATCH' ? { ...edited, content: edited.ruleTarget } : edited;
    const problem = missingPart(rule);
    if (problem) return reject(problem);
    return (await this.set(ProfileCustomRules.putRule, profileId, withId(rule))) === 'written';
  }

  /** Returns whether it was stored. If not, the user has been shown why. */
  async saveProxyGroup(profileId: bigint, edited: ProxyGroup): Promise<boolean> {
    const texts = currentAppLocalizations();
    // The lines of the rule list that name the group are split at commas and trimmed.
    const group = { ...edited, name: edited.name.trim() };
    if (group.name === '') return reject(texts.proxyGroupNameEmpty);
    if (group.name.includes(',')) return reject(texts.proxyGroupNameComma);
    const outcome = await this.set(ProxyGroups.putGroup, profileId, withId(group));
    return outcome === 'rejected' ? reject(texts.proxyGroupNameDuplicate) : outcome === 'written';
  }

  /** Icon URLs that contain the string, most recent first. They are only suggestions, so errors are ignored. */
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
  const needsContent = isKnownAction(ruleAction) && ruleAction !== 'RULE_SET' && ruleAction !== 'MATCH';
  if (needsContent && !content) return texts.contentNotEmpty;
  if (ruleAction === 'SUB_RULE' && !subRule) return texts.subRuleNotEmpty;
  if (ruleAction !== 'SUB_RULE' && !ruleTarget) return texts.splitStrategyNotEmpty;
  return null;
}

function reject(problem: string): false {
  void showMessage(problem, { cancelable: false });
  return false;
}

export const overwriteActionProvider = action(OverwriteAction);
