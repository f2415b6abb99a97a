/** A titled section of the theme page. */
import type { ReactNode } from 'react';
import { InfoHeader, type Info } from '../../widgets/card/InfoHeader.tsx';
import css from './ItemCard.module.css';

interface ItemCardProps {
  info: Info;
  actions?: ReactNode;
  children: ReactNode;
}

/**
 * The actions go to the header and only the children get the content style, so a caller can swap
 * its actions without touching the body.
 */
export function ItemCard({ info, actions, children }: ItemCardProps) {
  return (
    <section>
      <InfoHeader info={info} actions={actions} isOverContent />
      <div className={css.content}>{children}</div>
    </section>
  );
}
