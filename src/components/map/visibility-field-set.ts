/*
 * Builds the part of an item's form in which its place and the radius of its visibility are set. A
 * position picker starts with what the item holds, and its changes go straight back into the
 * item's settings. A question mark leads to two explanations, which point at parts of the same
 * picker.
 */
import './visibility-field-set.css';
import type { Component } from '../../base/component.ts';
import { dispatch } from '../../base/registry.ts';
import { text, textMarkup } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { type ItemForm, PositionPicker } from './position-picker.ts';
import { getVisibilityMap } from './visibility.ts';

/** The field set with which an item is made visible to others. The callback hears of another radius. */
export function getVisibilityFieldSet(screen: ItemForm, callback?: (radius: number) => void): FieldSet {
  const item: Item = screen.viewConfig.itemObject;
  const { itemCode } = item;
  // A text here marks the set with a warning and is also shown as its instructions.
  const warning = item.getConfig('adminInfoVisibility');
  const picker = PositionPicker.create({
    viewConfig: {
      label: text('item.position.change'),
      radiusSlider: true,
      autoPosition: true,
      promotion: { scope: screen },
      position: item.getConfig('itemLocation'),
      radius: { options: getVisibilityMap(), value: item.getConfig('isPublic') },
      infoElement: itemCode ? { url: 'itemData', params: { action: 'itemStatistics', ic: itemCode } } : undefined,
      mapOptions: { centerMap: true },
      onPositionChange: (position, automatic) => {
        item.setConfig('itemLocation', [position.lat(), position.lng()], automatic);
        // Just a place found automatically counts; one chosen by the user sets this back to false.
        item.hasFoundPlace = automatic === true;
      },
      onRadiusChange: (radius) => {
        // Stored first, so the callback runs when the item has already been given the new radius.
        item.setConfig('isPublic', radius);
        callback?.(radius);
      },
    },
  });
  return FieldSet.create({
    cls: `fieldsetVisibility ${warning ? 'x-field-warning' : ''}`,
    title: text('item.edit.visibility'),
    instructions: warning ? textMarkup(String(warning)) : undefined,
    // The slider and the promotion are taken from the picker when this runs, not while the form is
    // built.
    questionMark: () => explain(picker),
    items: [picker],
  });
}

function explain({ slider, promotion }: PositionPicker): void {
  const hint = (title: string, msg: string, showByEl?: Component) => ({
    title: { text: textMarkup(title) },
    text: textMarkup(msg),
    showByEl,
  });
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: [
      hint('item.edit.visibility', 'visibility.text', slider),
      hint('ad.title', 'item.form.public.ads.info', promotion),
    ],
    defaults: { highlight: 'box', ui: 'confirm' },
  });
}
