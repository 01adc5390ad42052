import type { Component } from '../base/component.ts';
import { type ListenerMap, Observable } from '../base/observable.ts';
import { dispatch } from '../base/registry.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import type { GenericView } from './generic-view.ts';
import './generic-view.ts';

export interface ViewFilterEvents {
  /** The user wants no filter. The view stays open. */
  onFilterReset: [filter: ViewFilter, view: GenericView];
  /** The view is closed, in whatever way; its components hold the new filter: `view.getById(…)`. */
  onFilterChange: [filter: ViewFilter, view: GenericView];
}

export interface ViewFilterOptions {
  viewConfig: { items?: Component[]; hasReset?: boolean };
  listeners?: ListenerMap<ViewFilterEvents>;
}

/** Asks for the filter of a list, with the components that are given. It shows as soon as it is made. */
export class ViewFilter extends Observable<ViewFilterEvents> {
  private view!: GenericView;

  constructor({ viewConfig: { items = [], hasReset }, listeners }: ViewFilterOptions) {
    super();
    if (listeners) this.addListener(listeners);
    const viewConfig = {
      title: text('filter'),
      items: hasReset ? [...items, this.createResetRow()] : items,
      listeners: {
        show: (view: Component) => {
          this.view = view as GenericView;
        },
        hide: () => this.fireEvent('onFilterChange', this, this.view),
      },
    };
    dispatch({ controller: 'controllerViews', action: 'showGenericView', config: { viewConfig } });
    sendEventTracking({ page: 'sheetFilter' });
  }

  private createResetRow(): Component {
    const row = TextFieldOption.create({
      label: text('reset'),
      ui: 'decline',
      centered: true,
      autoRemoveClick: true,
      handler: () => this.fireEvent('onFilterReset', this, this.view),
    });
    return FieldSet.create({ items: [row] });
  }
}
