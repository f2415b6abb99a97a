/** The proxy and rule providers of the running configuration. Each can be updated or uploaded from a file. */
import syncIcon from '@material-design-icons/svg/filled/sync.svg?raw';
import uploadIcon from '@material-design-icons/svg/filled/upload.svg?raw';
import { useAtomValue } from 'jotai';
import { resourcesActionProvider } from '../../actions/resources-action.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { updatingProviderKey, type ExternalProvider } from '../../models/proxies.ts';
import { providersProvider } from '../../providers/proxies.ts';
import { isUpdatingProvider } from '../../providers/screen-state.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { CommonChip } from '../../widgets/control/CommonChip.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { ProgressRing } from '../../widgets/status/CommonCircleLoading.tsx';
import { LastUpdateTimeText, SubscriptionInfoView } from '../../widgets/status/SubscriptionInfoView.tsx';
import css from './ProvidersView.module.css';

/**
 * Shows the providers in two sections, picked by `type`, inside a sheet whose header button
 * updates them together. Nothing is kept in component state: the rows follow `providersProvider`,
 * and taps go to the resources action, whose promises are dropped with `void`. Each row subscribes
 * to its own updating flag, so one provider's progress shows in its row alone.
 */
export function ProvidersView() {
  const texts = useAppLocalizations();
  const resources = useAtomValue(resourcesActionProvider);
  const providers = useAtomValue(providersProvider);
  // A provider whose type is neither 'Proxy' nor 'Rule' shows up in neither section. The name is
  // the React key, so two providers of one type must not share a name, or React would mix up their
  // rows.
  const itemsOf = (type: string) =>
    providers
      .filter((provider) => provider.type === type)
      .map((provider) => <ProviderItem key={provider.name} provider={provider} />);
  return (
    <AdaptiveSheetScaffold
      title={texts.providers}
      actions={
        <IconButton icon={syncIcon} label={texts.sync} onPressed={() => void resources.updateProviders()} />
      }
    >
      <ListView>
        <Section title={texts.proxyProviders}>{itemsOf('Proxy')}</Section>
        <Section title={texts.ruleProviders}>{itemsOf('Rule')}</Section>
      </ListView>
    </AdaptiveSheetScaffold>
  );
}

/**
 * Upload is offered for each vehicle type, sync just for 'HTTP'. While an update runs, the ring
 * takes the place of the sync chip, so it can't be tapped twice. The entry count sits inside the
 * time's span: a provider that was never updated shows neither, and a count of 0 hides only the
 * count.
 */
function ProviderItem({ provider }: { provider: ExternalProvider }) {
  const texts = useAppLocalizations();
  const resources = useAtomValue(resourcesActionProvider);
  // Code that marks a provider as updating has to build its key with the same helper, or the ring
  // would not appear.
  const isUpdating = useAtomValue(isUpdatingProvider(updatingProviderKey(provider.name)));
  const { name, count, subscriptionInfo, vehicleType, updateAt } = provider;
  return (
    <ListItem
      title={name}
      subtitle={
        <span className={css.details}>
          {/* The core reports a date before 1970 for a provider that was never updated. */}
          {updateAt.us > 0 && (
            <span>
              <LastUpdateTimeText time={updateAt} />
              {count !== 0 && `  ·  ${count}${texts.entries}`}
            </span>
          )}
          <SubscriptionInfoView info={subscriptionInfo} />
          <span className={css.buttons}>
            <CommonChip
              label={texts.upload}
              avatar={<Icon svg={uploadIcon} size={18} />}
              onPressed={() => void resources.sideLoadProvider(provider)}
            />
            {vehicleType === 'HTTP' &&
              (isUpdating ? (
                <ProgressRing />
              ) : (
                <CommonChip
                  label={texts.sync}
                  avatar={<Icon svg={syncIcon} size={18} />}
                  onPressed={() => void resources.updateProvider(provider)}
                />
              ))}
          </span>
        </span>
      }
    />
  );
}
