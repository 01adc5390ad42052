import './item-preview.css';
import { Component } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { listenToTaps, makeTappable } from '../../base/gestures.ts';
import { App } from '../../core/app.ts';
import { getDistanceOf2Points } from '../../core/numbers.ts';
import { prepareTextForPrinting, text, writeLabel } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import type { ImageClass } from '../../model/image.ts';
import type { Item } from '../../model/item.ts';
import type { ItemUser } from '../../model/item-user.ts';
import type { Position } from '../../model/location.ts';
import { User } from '../../model/user.ts';
import { Carousel } from '../../toolkit/carousel.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { OptionRow } from '../../toolkit/option-row.ts';
import { createAbuseLink } from '../abuse-link.ts';
import { HeaderElement } from '../header-element.ts';
import { getZoomLevelByPoints } from '../map/geo.ts';
import { StillMap } from '../map/still-map.ts';
import { getVisibilityName } from '../map/visibility.ts';
import { getPreviewConfig, type PreviewConfig } from './preview-config.ts';
import { listFacts } from './preview-facts.ts';

/**
 * An item as other people see it: its pictures, whose it is, what it costs and where it is. It shows the item as it is
 * now and doesn't follow it.
 *
 *     ItemPreview.create({ itemObject: item, abuse: true })
 */
export class ItemPreview extends Container {
  override baseCls = 'itemPreview';
  itemObject?: Item;
  /** Takes the place of what is known of the item. */
  config?: PreviewConfig;
  /** The user can report the item. */
  abuse = false;
  /** Runs when the owner's picture is tapped. */
  onOwnerClick?: () => void;
  /** The map marks the place. */
  marker = true;
  /** false: nothing tells who can find the item. */
  showVisibility = true;
  /** For those who administer the service: how many people share it. */
  showUserCount = false;

  protected override initComponent(): void {
    super.initComponent();
    const config = this.config ?? getPreviewConfig(this.itemObject as Item);
    this.config = config;
    this.addCard(config);
    this.addFacts(config);
    if (config.hasLocation && config.location) this.add(this.createMap(config, config.location));
    if (this.abuse) this.add(createAbuseLink(this, this.itemObject?.itemCode));
  }

  /** The pictures, and below them what it is and whose. */
  private addCard(config: PreviewConfig): void {
    const { pics = [], owner, title, info } = config;
    const card = Container.create({ cls: 'itemPreviewCard' });
    const pictures = pics.map(({ reference }) => reference).filter((picture) => !picture.isEmpty());
    if (pictures.length > 0) card.add(createPictures(pictures, title));
    if (owner) card.add(this.createTitle(owner, title));
    if (owner && info) {
      const html = prepareTextForPrinting(info, { lineBreaks: true });
      card.add(Component.create({ cls: 'itemPreviewInfo', html }));
    }
    if (card.items.length > 0) this.add(card);
  }

  getBody(): HTMLElement {
    return this.el;
  }

  private createTitle({ userCode, name, picture }: ItemUser, title?: string): HeaderElement {
    const header = HeaderElement.create({
      picture: new User(userCode, name, picture).getPicture(),
      title: prepareTextForPrinting(title),
      info: name,
    });
    const image = header.el.querySelector('img');
    if (!this.onOwnerClick || !image) return header;
    image.classList.add('clickableEl');
    image.alt = name ?? '';
    makeTappable(image);
    listenToTaps(image, 'region', { singletap: () => this.onOwnerClick?.() }, header.signal);
    return header;
  }

  private addFacts(config: PreviewConfig): void {
    const withPeople = this.showUserCount && Boolean(App.config.superUser);
    const facts = listFacts(config, { withPeople, withVisibility: this.showVisibility });
    if (facts.length === 0) return;
    const items = facts.map(({ icon, label, value }) =>
      OptionRow.create({ label, value, image: { img: getImageUrl(icon), mask: true }, hasListeners: false }),
    );
    this.add(FieldSet.create({ items }));
  }

  private createMap(config: PreviewConfig, location: Position): Container {
    const { isPublic = 0, mapZoom, mapZoomByPoints } = config;
    const circle = this.showVisibility ? Math.max(0, isPublic) : 0;
    const picture = { location, circle, marker: this.marker, zoom: mapZoom };
    const map = StillMap.create(picture);
    if (mapZoomByPoints && mapZoom === undefined) {
      map.addListener('afterlayout', () => {
        const { clientWidth: width, clientHeight: height } = map.el;
        if (width > 0) map.setPicture({ ...picture, zoom: getZoomLevelByPoints(mapZoomByPoints, { width, height }) });
      });
    }
    const place = describePlace(config, location);
    const note = Component.create({ cls: 'itemPreviewPlace', html: place, hidden: !place });
    return Container.create({ cls: 'itemPreview-LocationElement', items: [map, note] });
  }
}

/** Squares, one on each card. */
function createPictures(pictures: ImageClass[], title?: string): Carousel {
  const items = pictures.map((picture) => {
    const card = Component.create({ tag: 'img', cls: 'itemPreview-ItemPicture' });
    Object.assign(card.el, { src: picture.getSource('large'), alt: '', draggable: false });
    return card;
  });
  return Carousel.create({ items, ariaLabel: title });
}

/** Members know where the item is; the others learn how far away. */
function describePlace({ exactPosition, isPublic }: PreviewConfig, location: Position): string {
  if (exactPosition && isPublic) return writeLabel(text('item.edit.visibility'), getVisibilityName(isPublic));
  const { myPosition } = App.config;
  if (!myPosition) return '';
  const distance = getDistanceOf2Points(myPosition.lat, myPosition.lng, location.lat(), location.lng(), {
    withDistanceIndicator: false,
  });
  return text('item.position.distance.away', [distance, '']);
}
