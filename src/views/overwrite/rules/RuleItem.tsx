/** Rows of a rule list: one with type, content, coloured target and validation error, and one with a switch. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { ruleLine } from '../../../models/rule-line.ts';
import type { Rule } from '../../../models/rule.ts';
import { showMessage } from '../../../navigation/messages.ts';
import { IconButton } from '../../../widgets/control/Button.tsx';
import { Switch } from '../../../widgets/control/Switch.tsx';
import { DecorationListItem, SelectedDecorationListItem } from '../../../widgets/list/DecorationListItem.tsx';
import { TooltipText } from '../../../widgets/TooltipText.tsx';
import css from './RuleItem.module.css';

export interface RuleCheck {
  /** Accepts "MATCH", which means the target of the profile's own last rule. */
  allowMatchTarget?: boolean;
  /** Returns whether the rule's target or sub-rule is unknown. If omitted, only the built-in targets are valid. */
  isInvalid?: ((rule: Rule) => boolean) | undefined;
}

interface RuleItemProps extends RuleCheck {
  rule: Rule;
  isSelected: boolean;
  /** In selection mode, pressing the row toggles its selection. */
  isSelecting: boolean;
  onSelected: () => void;
  onEdit: () => void;
}

/** Must be rendered in a `RuleList`, which sets the colour variables. */
export function RuleItem({ rule, isSelected, isSelecting, onSelected, onEdit, ...check }: RuleItemProps) {
  const kind = kindOfTarget(rule, check);
  const { ruleAction } = rule;
  const target = ruleAction === 'SUB_RULE' ? rule.subRule : rule.ruleTarget;
  return (
    <SelectedDecorationListItem
      isSelected={isSelected}
      isEditing={isSelecting}
      isInvalid={kind === 'invalid'}
      onSelected={onSelected}
      onPressed={onEdit}
      title={
        <span className={css.rule}>
          <span className={css.texts}>
            <span className={css.type}>{ruleAction}</span>
            <span className={css.content}>
              <TooltipText>{contentOf(rule) ?? ''}</TooltipText>
            </span>
          </span>
          {kind === 'invalid' && <ProblemButton rule={rule} />}
          {target !== null && (
            <span className={css.target} data-kind={kind}>
              {target}
            </span>
          )}
        </span>
      }
    />
  );
}

function contentOf({ ruleAction, ruleProvider, ruleTarget, content }: Rule): string | null {
  if (ruleAction === 'RULE_SET') return ruleProvider;
  // The stored content of a MATCH rule is not updated when its group is renamed.
  return ruleAction === 'MATCH' ? ruleTarget : content;
}

type TargetKind = 'direct' | 'reject' | 'named' | 'invalid';

function kindOfTarget(rule: Rule, { allowMatchTarget, isInvalid }: RuleCheck): TargetKind {
  if (rule.ruleAction !== 'SUB_RULE') {
    const target = rule.ruleTarget?.toUpperCase();
    if (target === 'DIRECT') return 'direct';
    if (target === 'REJECT') return 'reject';
    if (allowMatchTarget && target === 'MATCH') return 'named';
  }
  return (isInvalid?.(rule) ?? true) ? 'invalid' : 'named';
}

function ProblemButton({ rule }: { rule: Rule }) {
  const texts = useAppLocalizations();
  const problem =
    rule.ruleAction === 'SUB_RULE'
      ? texts.invalidSubRule(rule.subRule ?? '')
      : texts.invalidPolicy(rule.ruleTarget ?? '');
  return (
    <IconButton
      icon={infoIcon}
      label={problem}
      isCompact
      isDanger
      onPressed={() => void showMessage(problem)}
    />
  );
}

interface RuleStatusItemProps {
  rule: Rule;
  isEnabled: boolean;
  onChanged: (isEnabled: boolean) => void;
}

export function RuleStatusItem({ rule, isEnabled, onChanged }: RuleStatusItemProps) {
  const line = ruleLine(rule);
  return (
    <DecorationListItem
      title={
        <span className={css.line}>
          <TooltipText lines={2}>{line}</TooltipText>
        </span>
      }
      trailing={<Switch label={line} value={isEnabled} onChanged={onChanged} />}
      onPressed={() => onChanged(!isEnabled)}
    />
  );
}
