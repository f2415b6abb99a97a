/** Window size and layout, light or dark mode, and text scale. */
import { derived, holder } from '../common/atoms.ts';
import { clampTextScale } from '../theme/typography.ts';
import { systemBrightnessProvider, systemTextScaleProvider, type Brightness } from './device.ts';
import { themeSettingProvider } from './settings.ts';

export type ViewMode = 'mobile' | 'laptop' | 'desktop';

/**
 * Zero until a size is set, which counts as the mobile layout.
 */
export const viewSizeProvider = holder<{ width: number; height: number }>({ width: 0, height: 0 });
/** Width of the rail beside the pages. */
export const sideWidthProvider = holder(0);

/**
 * Separate from the size, so that a change of height alone does not recompute the layout.
 */
const viewWidthProvider = derived((get) => get(viewSizeProvider).width);
export const viewModeProvider = derived((get): ViewMode => {
  const width = get(viewWidthProvider);
  // The limits are inclusive: 600 is still mobile, 601 to 840 laptop, 841 desktop.
  return width <= 600 ? 'mobile' : width <= 840 ? 'laptop' : 'desktop';
});
export const isMobileViewProvider = derived((get) => get(viewModeProvider) === 'mobile');
/**
 * A width of 1000 with a rail of 80 leaves 920.
 */
export const contentWidthProvider = derived((get) => get(viewWidthProvider) - get(sideWidthProvider));

export const currentBrightnessProvider = derived((get): Brightness => {
  const { themeMode } = get(themeSettingProvider);
  // Any mode other than `system` is itself a brightness.
  return themeMode === 'system' ? get(systemBrightnessProvider) : themeMode;
});

export const textScaleProvider = derived((get) => {
  const { enable, scale } = get(themeSettingProvider).textScale;
  // The clamp applies to the device's scale too, not just to the user's own.
  return clampTextScale(enable ? scale : get(systemTextScaleProvider));
});
