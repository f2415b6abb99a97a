/** The content of the sheet that lists the panel's notices. */
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { cleanRichHtml } from '../../html/rich-text.ts';
import type { XbNotice } from '../../panel/models.ts';
import { formatXbDate } from '../../util/format.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbHtml } from '../../widgets/XbHtml.tsx';
import css from './NoticeSheet.module.css';

/**
 * The notices appear in the order in which they are passed. Their content is HTML from the panel,
 * so it goes through cleanRichHtml before XbHtml renders it; keep that step if this markup
 * changes.
 */
export function NoticeSheet({ notices }: { notices: readonly XbNotice[] }) {
  // The heading carries the route's id so that the dialog around it can take its name from it.
  // Outside a route there is neither an id nor anything to close, hence the optional calls.
  const route = useRoute();
  return (
    <div className={css.sheet}>
      <h2 id={route?.id}>公告</h2>
      {/* Focusable, so that it can be scrolled by keyboard. */}
      <div className={css.notices} tabIndex={0}>
        {notices.map(({ id, title, createdAt, content }) => (
          <article key={id}>
            <header>
              <h3>{title}</h3>
              <time>{formatXbDate(createdAt)}</time>
            </header>
            <XbHtml html={cleanRichHtml(content)} />
          </article>
        ))}
      </div>
      <XbButton onPressed={() => route?.close()}>我知道了</XbButton>
    </div>
  );
}
