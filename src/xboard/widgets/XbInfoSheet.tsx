/** The content of an explanatory sheet: a title, one card per point, and a button that closes it. */
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { XbButton } from './XbButton.tsx';
import { XbIconBadge } from './XbListCard.tsx';
import css from './XbInfoSheet.module.css';

interface XbInfoItem {
  /** Without it, only the description is shown. */
  icon?: string | undefined;
  title: string;
  description: string;
}

interface XbInfoSheetProps {
  title: string;
  subtitle?: string;
  items: readonly XbInfoItem[];
}

export function XbInfoSheet({ title, subtitle, items }: XbInfoSheetProps) {
  const route = useRoute();
  return (
    <div className={css.sheet}>
      <header className={css.header}>
        <h2 id={route?.id}>{title}</h2>
        {subtitle && <p>{subtitle}</p>}
      </header>
      <ul className={css.items}>
        {items.map((item) => (
          <li key={item.title}>
            {item.icon && <XbIconBadge icon={item.icon} size={42} radius={16} iconSize={22} />}
            <div>
              {item.icon && <h3>{item.title}</h3>}
              <p>{item.description}</p>
            </div>
          </li>
        ))}
      </ul>
      <XbButton onPressed={() => route?.close()}>知道了</XbButton>
    </div>
  );
}
