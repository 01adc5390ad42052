/*
 * Shows the place of an item on a still map, with the user who left it there and the distance from
 * here, and opens the full map on a tap. What it shows is read from getItem each time: news of the
 * location redraws everything, other changes of the item only the status part. A place picked on
 * the map is kept in chosen and sent to the service behind a mask, until a location event of this
 * item clears both.
 */
import './position-block.css';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { mask, unmask } from '../base/dom.ts';
import { makeTappable } from '../base/gestures.ts';
import { markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { getMyPosition } from '../components/map/my-position.ts';
import { openMap } from '../components/map/open-map.ts';
import { StillMap } from '../components/map/still-map.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { getDistanceFromLatLonInKm, unitsPerKilometre } from '../core/distance.ts';
import { tellFailure } from '../core/failures.ts';
import { logError } from '../core/log.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { LocationModel, Position } from '../model/location.ts';

const ZOOM = 15;

/** Where an item is, who left it there, and how far away that is. A tap leads to the map. */
export class PositionBlock extends Container {
  override cls = 'positionBlock';
  getItem!: () => Item;
  private readonly map = StillMap.create();
  private readonly leftBy = Component.create({ cls: 'positionBy' });
  private readonly change = Component.create({ cls: 'positionChange', html: text('change') });
  /** Chosen on the map; what the service says of it comes later. */
  private chosen?: Position;

  protected override initComponent(): void {
    super.initComponent();
    this.add(this.map, this.leftBy, this.change);
    this.map.el.role = 'img';
    this.map.el.ariaLabel = text('item.edit.location');
    makeTappable(this.el);
    this.listen(this.el, 'singletap', (event) => {
      event.stopEvent();
      this.onMapTap();
    });
    const tree = lookup('TreeStore');
    this.listenTo(tree, 'AppStoreItemLocationChanged', (items) => {
      if (items.includes(this.getItem())) this.updateItemPosition();
    });
    this.listenTo(tree, 'AppStoreItemChanged', (items) => {
      if (items.includes(this.getItem())) this.updateStatusEl();
    });
    this.updateItemPosition();
    // Until the own position is known, the block is shown without a distance. The callback adds it
    // later, if a position was found and the block still exists.
    if (App.config.myPosition) return;
    getMyPosition({
      callback: (position) => {
        if (position && !this.isDestroyed) this.updateStatusEl();
      },
    });
  }

  private mayChange(): boolean {
    const item = this.getItem();
    // Administrators may change the place whatever the setting says; for others the setting
    // decides.
    return item.admin === 1 || item.isOn('hasLocationUserChange');
  }

  // ------------------------------------------------------------------------------------------------- what it shows

  updateItemPosition(): void {
    // The item's own location counts again, so the pick is dropped and the wait ends. Were the
    // pick kept, the next tap would open the map there instead of at the stored place.
    this.chosen = undefined;
    unmask(this.el);
    this.map.setPicture({ location: this.getItem().getLocation(), zoom: ZOOM });
    this.updateStatusEl();
  }

  private updateStatusEl(): void {
    this.change.setVisible(this.mayChange(), false);
    const newest = this.getItem().getNewestLocation();
    const user = newest?.data.userCode ? lookup('TreeStore').getUser(newest.data.userCode) : undefined;
    // Hidden when there is no location or its user is not found, so that the name from an earlier
    // place does not linger.
    this.leftBy.setVisible(user !== undefined, false);
    if (!newest || !user) return;
    const away = this.writeDistanceAway(newest);
    this.leftBy.setHTML(
      markup`<img src="${user.getPicture()}" alt=""><div><span>${user.name}</span>${away && markup`<b>${away}</b>`}</div>`,
    );
  }

  private writeDistanceAway({ data: { latLng } }: LocationModel): string {
    const { myPosition } = App.config;
    // The distance needs both ends. Without either of them the name stands alone.
    if (!myPosition || !latLng) return '';
    const { itemLocationLat, itemLocationLng } = latLng;
    const { lat, lng } = myPosition;
    const kilometres = getDistanceFromLatLonInKm(lat, lng, Number(itemLocationLat), Number(itemLocationLng));
    // The same factor converts the kilometres and chooses the label, so number and unit cannot
    // disagree: a factor of 1 leaves 6.77 km, and the one for miles, about 0.62, makes 4.20 mi of
    // it.
    const perKilometre = unitsPerKilometre(this.getItem().getConfig('valueMovementUnit'));
    const distance = writeAmount(kilometres * perKilometre);
    return text('item.position.distance.away', [distance, perKilometre === 1 ? 'km' : 'mi']);
  }

  // ------------------------------------------------------------------------------------------------------ the map

  private onMapTap(): void {
    const item = this.getItem();
    if (!item.changeable()) return;
    // A pick whose location event has not come yet goes before the stored place. With neither
    // there is no marker, and centerMap is set instead.
    const position = this.chosen ?? item.getLocation();
    const draggable = this.mayChange();
    openMap({
      itemObject: item,
      location: position,
      centerMap: !position,
      markers: position && [{ position, draggable }],
      callback: draggable ? (picked) => this.onItemPositionChanged(picked) : undefined,
    });
  }

  private onItemPositionChanged(position: Position): void {
    // The map can report a pick after this block is gone; nothing is sent then, nor in the demo.
    if (this.isDestroyed || checkDemo()) return;
    this.chosen = position;
    // Masked before the request goes out. The mask is lifted by the answer or by the item's
    // location event, whichever comes first.
    mask(this.el, { message: spinnerMarkup() });
    lookup('TreeStore').synchronize({
      url: 'itemData',
      params: {
        itemCode: this.getItem().itemCode,
        action: 'insert',
        data: 'itemLocation',
        lat: position.lat(),
        lng: position.lng(),
      },
      callbackFunction: (answer) => {
        // The block may have been destroyed before the answer arrives. Its mask is then left
        // alone, but a failure is still logged and told to the user.
        if (!this.isDestroyed) unmask(this.el);
        if (answer.success) return;
        logError('Saving position failed: ', answer);
        tellFailure(answer, { tryAgain: text('item.shares.save.failed.msg') });
      },
    });
  }
}
