/*
 * Lists the places a service administrator can open, one row per entry of ROWS, and opens the
 * chosen one by its name. Tapping a row marks it as active and builds the configuration of the
 * target screen at that moment. The row for items to approve also hands over a search function,
 * which asks the service through the registry and reshapes the answer before passing it to the
 * caller's callback.
 */
import './super-user.css';
import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import { hasView, openViewByName, registerView, type ViewOptions } from '../base/views.ts';
import { createAppHeader } from '../components/app-header.ts';
import { getCategory } from '../components/categories/categories.ts';
import type { AppDataAnswer, ItemToApprove } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { getUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/**
 * This adds the name for the type checker alone. At run time the name exists through the
 * registerView call at the end, so both have to be spelled alike.
 */
declare module '../base/views.ts' {
  interface Views {
    panelSuperUser: ViewSuperUser;
  }
}

interface Row {
  id: string;
  /**
   * A key for text(), looked up when the row is created and not when the module loads.
   */
  label: string;
  view: string;
  /**
   * Called on each tap, so two openings do not share one configuration object.
   */
  viewConfig?: () => object;
  options?: ViewOptions;
}

/** What those can look at who look after the service. A row shows when there is a screen behind it. */
const ROWS: Row[] = [
  { id: 'toggleItemApproval', label: 'superUser.itemsToApprove', view: 'panelItemApproval', viewConfig: approveItems },
  {
    id: 'toggleAds',
    label: 'profile.promo',
    view: 'panelPromotionList',
    viewConfig: () => ({ superUser: true }),
  },
  { id: 'toggleItemActivity', label: 'superUser.itemActivity', view: 'panelItemActivity' },
  { id: 'toggleUserActivity', label: 'superUser.userActivity', view: 'panelUserActivity' },
  { id: 'toggleDebug', label: 'superUser.debug', view: 'panelDebug', options: {} },
  { id: 'toggleAppStatistics', label: 'superUser.statistics', view: 'panelAppStatistics' },
  { id: 'toggleKorvaltaOverview', label: 'superUser.overview', view: 'panelKorvaltaOverview' },
  { id: 'toggleAppLocations', label: 'superUser.locations', view: 'panelAppLocations' },
  { id: 'toggleErrors', label: 'superUser.errors', view: 'panelErrorStatistics' },
  { id: 'toggleAnalytics', label: 'superUser.analytics', view: 'panelActivity' },
  { id: 'toggleLink', label: 'superUser.linking', view: 'panelLinking' },
];

/** Where those start who look after the service. */
export class ViewSuperUser extends Panel {
  override cls = 'superUserScreen';
  override scroll = 'vertical' as const;
  override hasMenuToolbar = true;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(Toolbar.create({ titleBottom: text('superUser.title') }));
    sendEventTracking({ page: 'about' });
  }

  override initComponentContent(): void {
    // The check runs when the content is built, so a screen registered after this module was
    // loaded still gets its row.
    const rows = ROWS.filter(({ view }) => hasView(view)).map((row) => this.createRow(row));
    this.add(createAppHeader(), FieldSet.create({ items: rows }));
    super.initComponentContent();
  }

  /**
   * The default holds only for a row that has no options. The empty object of toggleDebug replaces
   * it as a whole, so that screen is opened without showRendered.
   */
  private createRow({ id, label, view, viewConfig, options = { showRendered: false } }: Row): Component {
    return TextFieldOption.create({
      id,
      label: text(label),
      hasNarrow: true,
      handler: () => {
        this.setActiveElement(id);
        openViewByName(view, viewConfig?.(), options);
      },
    });
  }
}

/** The screen that shows the items searches them by itself. */
function approveItems(): object {
  return {
    approvalType: 'approveItem',
    hasSyncButton: true,
    title: { bottom: text('item.approval.title') },
    searchFn: searchItemsToApprove,
  };
}

/** Waiting items as rows, with complete addresses of their pictures. */
export interface ItemsToApprove extends Pick<AppDataAnswer, 'success' | 'hasMore'> {
  itemsToApprove?: (ItemToApprove & { titleImage: string })[];
}

function searchItemsToApprove(callback: (answer: ItemsToApprove) => void): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'appData',
    params: { action: 'getItemsToApprove' },
    callbackFunction: (answer) => {
      const { success, hasMore, itemsToApprove } = answer as AppDataAnswer;
      // A missing list stays undefined instead of becoming an empty one. An item without a picture
      // keeps its empty value, while titleImage comes from the category and so does not depend on
      // the picture.
      const rows = itemsToApprove?.map((item) => ({
        ...item,
        picture: item.picture && getUrl(item.picture, true),
        titleImage: getCategory(item.category).image,
      }));
      callback({ success, hasMore, itemsToApprove: rows });
    },
  });
}

registerView('panelSuperUser', ViewSuperUser);
