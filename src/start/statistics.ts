/*
 * Registers two controllers that open statistics screens by their view names. Each passes the
 * view's own settings on as they are and keeps history and animation apart as options of the
 * opening. The screens' types are imported as types alone, so this adds none of their code to the
 * start.
 */
import { register } from '../base/registry.ts';
import { openView, type ViewOptions } from '../base/views.ts';
import type { Item } from '../model/item.ts';
import type { SharingPerformanceConfig } from '../stats/sharing-performance.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerStatistics: typeof controllerStatistics;
    controllerSharingPerformance: typeof controllerSharingPerformance;
  }
}

/**
 * What a caller hands over: C is the configuration that the particular screen expects.
 */
type Opening<C> = Pick<ViewOptions, 'history' | 'anim'> & { viewConfig: C };

/** How others open statistics. The code of the screens comes when they are shown. */
const controllerStatistics = {
  showItemStatistics({ viewConfig, history, anim }: Opening<{ itemObject: Item }>): void {
    openView('panelStatistics', viewConfig, { history, anim });
  },
};

const controllerSharingPerformance = {
  showGenerealStatistics({ viewConfig, history, anim }: Opening<SharingPerformanceConfig>): void {
    openView('panelSharingPerformance', viewConfig, { history, anim });
  },
};

register('controllerStatistics', controllerStatistics);
register('controllerSharingPerformance', controllerSharingPerformance);
