/** How the proxies are shown: as tabs or one list, sorted, with large or small cards. */
import tabIcon from '@material-design-icons/svg/filled/view_carousel.svg?raw';
import listIcon from '@material-design-icons/svg/filled/view_list.svg?raw';
import defaultIcon from '@material-design-icons/svg/filled/sort.svg?raw';
import delayIcon from '@material-design-icons/svg/filled/network_ping.svg?raw';
import nameIcon from '@material-design-icons/svg/filled/sort_by_alpha.svg?raw';
import { useAtomValue } from 'jotai';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import {
  ProxiesIconStyle,
  ProxiesLayout,
  ProxiesSortType,
  ProxiesType,
  ProxyCardType,
} from '../../models/settings.ts';
import { proxiesStyleSettingProvider } from '../../providers/settings.ts';
import { CardsSetting } from '../../widgets/list/setting-rows.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import css from './ProxiesSetting.module.css';

/**
 * Offers the choices for the proxies page as rows of cards, each bound through `field` to one
 * property of the same style setting. There is no draft and no save button: a row works directly
 * on the setting. The options come from the `names` of each enum, and the maps here turn an option
 * into its text or icon.
 */
const style = proxiesStyleSettingProvider;
/**
 * The keys of both icon maps must match the option names of their enums. A new option needs an
 * entry here, or its card gets no icon.
 */
const typeIcons = { tab: tabIcon, list: listIcon };
const sortIcons = { none: defaultIcon, delay: delayIcon, name: nameIcon };

/**
 * Subscribes to the setting itself, so choosing tab or list in the first row adds or removes the
 * icon style row while the sheet is open.
 */
export function ProxiesSetting() {
  const texts = useAppLocalizations();
  const { type } = useAtomValue(style);
  // These two rows need their own maps because the option name alone doesn't settle the text:
  // 'none' reads as the default for sorting, but as none for the icon style. The other rows look
  // up `texts[option]`, so their option names must also be names of localized texts.
  const sortTexts = { none: texts.defaultText, delay: texts.delay, name: texts.name };
  const iconTexts = { none: texts.none, standard: texts.standard, icon: texts.onlyIcon };
  return (
    <AdaptiveSheetScaffold title={texts.settings}>
      <div className={css.settings}>
        <CardsSetting
          isFirst
          field={field(style, 'type')}
          title={texts.style}
          options={ProxiesType.names}
          textOf={(option) => texts[option]}
          iconOf={(option) => typeIcons[option]}
        />
        <CardsSetting
          field={field(style, 'sortType')}
          title={texts.sort}
          options={ProxiesSortType.names}
          textOf={(option) => sortTexts[option]}
          iconOf={(option) => sortIcons[option]}
        />
        <CardsSetting
          field={field(style, 'layout')}
          title={texts.layout}
          options={ProxiesLayout.names}
          textOf={(option) => texts[option]}
        />
        <CardsSetting
          field={field(style, 'cardType')}
          title={texts.size}
          options={ProxyCardType.names}
          textOf={(option) => texts[option]}
        />
        {type === 'list' && (
          <CardsSetting
            field={field(style, 'iconStyle')}
            title={texts.iconStyle}
            options={ProxiesIconStyle.names}
            textOf={(option) => iconTexts[option]}
          />
        )}
      </div>
    </AdaptiveSheetScaffold>
  );
}
