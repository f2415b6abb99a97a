/** Empty state of a list: an illustration in a star, above a line of text. */
import { pictures } from './pictures.tsx';
import { starPath, type StarShape } from './star.ts';
import css from './NullStatus.module.css';

type Picture = keyof typeof pictures;

const shape = (
  points: number,
  innerRadius: number,
  pointRounding: number,
  valleyRounding: number,
  rotation = 0,
): StarShape => ({ points, innerRadius, pointRounding, valleyRounding, rotation });

/**
 * The two roundings of a star must not add up to more than 1; `profile`, `rule` and `connection`
 * use the whole edge. An inner radius of 1 puts the valleys as far out as the points, which makes
 * `data` a rounded hexagon. The 45 degrees of `connection` turn its four points from the axes to
 * the diagonals.
 */
const stars: Record<Picture, StarShape> = {
  log: shape(5, 0.8, 0.7, 0.1),
  proxy: shape(12, 0.8, 0.5, 0.4),
  data: shape(3, 1, 0.3, 0.5),
  profile: shape(8, 0.6, 1, 0),
  script: shape(3, 0.6, 0.6, 0.2),
  rule: shape(7, 0.3, 0.9, 0.1),
  connection: shape(4, 0.1, 1, 0, 45),
};

export function NullStatus({ label, picture = 'data' }: { label: string; picture?: Picture }) {
  // The star's outline is made for a box of 100 and doubled to fill this one.
  return (
    <div className={css.status}>
      <svg className={css.picture} viewBox="0 0 200 200" aria-hidden>
        <path className={css.star} data-picture={picture} d={starPath(stars[picture])} transform="scale(2)" />
        {pictures[picture]}
      </svg>
      <p className={css.label}>{label}</p>
    </div>
  );
}
