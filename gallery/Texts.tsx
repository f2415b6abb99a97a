/*
 * Shows `TooltipText` with text too long for one line, with text too long for two, and with text
 * that fits.
 */
import { TooltipText } from '../src/widgets/TooltipText.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * Used once for the limit of one line and twice in a row for two lines.
 */
const long =
  'A text that does not fit into the room that it has, so that its last words only appear after a long press';

export function Texts() {
  return (
    <TopicPage>
      <Part title="Cut off after one line">
        <TooltipText>{long}</TooltipText>
      </Part>
      <Part title="Cut off after two lines">
        <TooltipText lines={2}>{`${long}. ${long}`}</TooltipText>
      </Part>
      <Part title="Whole">
        <TooltipText>A short text</TooltipText>
      </Part>
    </TopicPage>
  );
}
