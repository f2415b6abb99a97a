/** A tutorial without a frame, for platforms that have no web view: styled by the app, and without any script. */
import { useMemo } from 'react';
import { cleanRichHtml } from '../../html/rich-text.ts';
import { XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbHtml } from '../../widgets/XbHtml.tsx';
import css from './TutorialHtmlFallback.module.css';

export function TutorialHtmlFallback({ html, baseUrl }: { html: string; baseUrl: string }) {
  const body = useMemo(() => cleanRichHtml(html), [html]);
  return (
    <XbScrollView>
      <XbHtml html={body} baseUrl={baseUrl} className={css.article} />
    </XbScrollView>
  );
}
