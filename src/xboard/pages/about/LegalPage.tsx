/** Shows one of the legal documents. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import clockIcon from '@material-design-icons/svg/outlined/schedule.svg?raw';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbInfoCard } from '../../widgets/XbCard.tsx';
import type { LegalBlock, LegalDocument } from './legal-texts.ts';
import css from './LegalPage.module.css';

/**
 * Blocks appear in the order of the document and are keyed by position, which allows two blocks
 * with equal text but relies on the list not being reordered while it is shown.
 */
export function LegalPage({ document: { title, updatedOn, blocks } }: { document: LegalDocument }) {
  return (
    <XbBrandScaffold title={title} maxWidth={680}>
      <XbScrollView>
        <article className={css.document}>
          <header>
            <h2>{title}</h2>
            <p className={css.date}>
              <Icon svg={clockIcon} size={14} />
              最近更新 {updatedOn}
            </p>
          </header>
          {blocks.map((block, index) => (
            <Block key={index} block={block} />
          ))}
        </article>
      </XbScrollView>
    </XbBrandScaffold>
  );
}

/**
 * Chooses the element by the block's kind. There is no default branch, so a kind added to
 * `LegalBlock` needs its own case here.
 */
function Block({ block }: { block: LegalBlock }) {
  switch (block.kind) {
    case 'paragraph':
      return <p>{block.text}</p>;
    case 'heading':
      return <h3>{block.text}</h3>;
    case 'subheading':
      return <h4>{block.text}</h4>;
    case 'note':
      return <XbInfoCard icon={infoIcon} text={block.text} />;
    case 'bullets':
      // The text of an item doubles as its key, so the items within one list have to differ from
      // each other.
      return (
        <ul>
          {block.items.map((item) => (
            <li key={item}>{item}</li>
          ))}
        </ul>
      );
  }
}
