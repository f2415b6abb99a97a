/** Pickers for a rule's type, target, rule set and sub-rule. Each closes with the tapped name. */
import { useAtomValue } from 'jotai';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { RuleAction, RuleTarget, type Rule } from '../../../models/rule.ts';
import { customOverwriteDateProvider } from '../../../providers/overwrite.ts';
import { ChoicePage, PickRow, type ChoiceSection } from '../ChoicePage.tsx';
import { useEditSheet } from '../EditSheet.tsx';
import { useProfileConfig, useProfileId } from '../ProfileIdProvider.tsx';

/**
 * `field` names the property of the edited rule that holds the present choice; the other props go
 * to `ChoicePage` unchanged.
 */
interface PickerProps {
  title: string;
  field: 'ruleAction' | 'ruleTarget' | 'ruleProvider' | 'subRule';
  sections: readonly ChoiceSection[];
  emptyText?: string;
}

/**
 * Takes the rule from the surrounding edit sheet, so a picker has to be rendered inside one whose
 * item is a `Rule`.
 */
function Picker({ field, ...page }: PickerProps) {
  const { item: rule } = useEditSheet<Rule>();
  return <ChoicePage {...page}>{(choice) => <PickRow choice={choice} value={rule[field]} />}</ChoicePage>;
}

/**
 * Does in the type system what `descriptionKey` does at run time: SRC_PORT splits into SRC and
 * PORT and becomes SrcPort. The two must change together, since the cast there trusts this type to
 * describe the string.
 */
type Words<Name extends string> = Name extends `${infer First}_${infer Rest}`
  ? `${Capitalize<Lowercase<First>>}${Words<Rest>}`
  : Capitalize<Lowercase<Name>>;

/** Maps SRC_PORT to ruleActionSrcPortDesc. */
function descriptionKey(action: RuleAction) {
  // `join` returns a plain string; the cast restores the exact key, so that `texts[...]` is
  // checked against the existing translations.
  const words = action.split('_').map((word) => word.charAt(0) + word.slice(1).toLowerCase());
  return `ruleAction${words.join('') as Words<RuleAction>}Desc` as const;
}

export function RuleTypePicker() {
  const texts = useAppLocalizations();
  const choices = RuleAction.names.map((name) => ({ name, detail: texts[descriptionKey(name)] }));
  return <Picker title={texts.proxyType} field="ruleAction" sections={[{ choices }]} />;
}

/**
 * Offers the built-in targets first, then the groups and the proxies of this profile, with their
 * type as detail.
 */
export function RuleTargetPicker() {
  const texts = useAppLocalizations();
  const { proxyGroups, proxies } = useAtomValue(customOverwriteDateProvider(useProfileId()));
  const choicesOf = (items: typeof proxyGroups | typeof proxies) =>
    items.map(({ name, type }) => ({ name, detail: type }));
  return (
    <Picker
      title={texts.splitStrategy}
      field="ruleTarget"
      sections={[
        { title: texts.basicStrategy, choices: RuleTarget.names.map((name) => ({ name })) },
        { title: texts.ruleTarget, choices: choicesOf(proxyGroups) },
        { title: texts.proxies, choices: choicesOf(proxies) },
      ]}
    />
  );
}

/**
 * Rule sets and sub-rules come from the profile's config as bare names, so their rows have no
 * detail.
 */
export function RuleSetPicker() {
  const texts = useAppLocalizations();
  const { ruleProviders } = useProfileConfig();
  return (
    <Picker
      title={texts.ruleSet}
      field="ruleProvider"
      sections={sectionOf(ruleProviders)}
      emptyText={texts.proxyProvidersEmpty}
    />
  );
}

export function SubRulePicker() {
  const texts = useAppLocalizations();
  const { subRules } = useProfileConfig();
  return (
    <Picker
      title={texts.subRule}
      field="subRule"
      sections={sectionOf(subRules)}
      emptyText={texts.subRuleEmpty}
    />
  );
}

/**
 * No names give no sections at all, rather than one section without rows. The pickers above can
 * use this constant because they call it only when rendering, after the module has been evaluated.
 */
const sectionOf = (names: readonly string[]): ChoiceSection[] =>
  names.length === 0 ? [] : [{ choices: names.map((name) => ({ name })) }];
