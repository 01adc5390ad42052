/*
 * Splits the reported page views into three column charts: pages about an item, pages of the item
 * form, and the rest. The three are made from the same rows, and a filter on the page name decides
 * which rows count for which chart.
 */
import type { Component } from '../base/component.ts';
import { registerView } from '../base/views.ts';
import { AppStatisticsScreen, createServiceBox } from './app-screen.ts';
import { readPage } from './reported-events.ts';
import { type Chosen, createColumns } from './service-columns.ts';

declare module '../base/views.ts' {
  interface Views {
    panelAppActivity: ViewAppActivity;
  }
}

/** Pages as clients report them, by what they are about. */
const ITEM_PAGES =
  'items item itemPreview Statistics itemUsers itemUsersForm itemUsersFormSingle messages itemNotes itemNoteForm itemCosts itemCostsDetails itemCostsForm itemMovement itemMovementDetails itemMovementForm map itemBookings shares calendar shareForm'.split(
    ' ',
  );
/**
 * A name in both lists would be counted in two charts, and a name in neither ends up in the third.
 */
const FORM_PAGES =
  'newItemForm1 newItemForm2 newItemForm3 itemForm itemFormBookings itemFormPublic itemFormCosts itemFormLocation itemFormLocked'.split(
    ' ',
  );

/** How much each page of the client is used. */
export class ViewAppActivity extends AppStatisticsScreen {
  private readonly itemPages = createServiceBox('itemPages', 300);
  private readonly formPages = createServiceBox('formPages', 300);
  private readonly otherPages = createServiceBox('otherPages', 300);

  protected override createContent(): Component[] {
    return [this.itemPages, this.formPages, this.otherPages];
  }

  protected override renderCharts(): void {
    const rows = this.rowsOf('appActivityDetails');
    const chosen = this.viewConfig as Chosen;
    const draw = (isMeant: (page: string) => boolean, parts?: readonly string[]) =>
      createColumns(rows, chosen, {
        splitBy: 'page',
        parts,
        // Gives false for a page that belongs to another chart, and otherwise the page name itself
        // instead of a plain true.
        filterFn: (reported) => {
          const page = readPage(reported);
          return isMeant(page) && page;
        },
      });
    this.itemPages.setChart(draw((page) => ITEM_PAGES.includes(page), ITEM_PAGES));
    this.formPages.setChart(draw((page) => FORM_PAGES.includes(page), FORM_PAGES));
    const others = draw((page) => !ITEM_PAGES.includes(page) && !FORM_PAGES.includes(page));
    // No parts are passed for the remaining pages, so there may be no series. The box then gets
    // undefined in place of an empty chart.
    this.otherPages.setChart(others.series.length > 0 ? others : undefined);
  }
}

registerView('panelAppActivity', ViewAppActivity);
