import './position-picker.css';
import type { PanelLifecycle, ViewConfig } from '../../base/panel-lifecycle.ts';
import { App } from '../../core/app.ts';
import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { Position } from '../../model/location.ts';
import { findScroller } from '../../toolkit/find-scroller.ts';
import { TextFieldOption } from '../../toolkit/option-row.ts';
import { Panel } from '../../toolkit/panel.ts';
import { SelectField } from '../../toolkit/select-field.ts';
import { Slider } from '../../toolkit/slider.ts';
import { HeaderElement } from '../header-element.ts';
import { ItemPromotionsSettings } from '../item-promotions-settings.ts';
import { getLocationObject, getMapLinkSize } from './geo.ts';
import { MapIcon } from './map-icon.ts';
import { getMyPosition, getNearByLocation } from './my-position.ts';
import { openMap } from './open-map.ts';
import type { MapViewConfig } from './places-map.ts';
import { getIndexFromRadiusModel, PRIVATE, type RadiusStep, UNIVERSAL } from './visibility.ts';

export interface PositionPickerConfig extends ViewConfig {
  /** Of the row that leads to the map. */
  label?: string;
  /** A pair, as settings have it; an empty list is no position. */
  position?: Position | readonly unknown[];
  /** Without it, only the place is chosen. Kilometres. */
  radius?: { options: readonly RadiusStep[]; value?: number };
  /** The radius is chosen on a slider and not from a list. */
  radiusSlider?: boolean;
  /** Begins where the user is, when there is no position. */
  autoPosition?: boolean;
  /** There is a map without a position, too. */
  defaultLocation?: boolean;
  /** The item can be promoted: the form that it is edited in. */
  promotion?: { scope: ItemForm };
  /** What the service tells of the item. */
  infoElement?: { url: string; params?: Record<string, unknown> };
  mapOptions?: MapViewConfig;
  /** `automatic`: nobody has chosen it. */
  onPositionChange?: (position: Position, automatic?: boolean) => void;
  onRadiusChange?: (radius: number) => void;
}

/** A screen that edits an item. */
export type ItemForm = Pick<PanelLifecycle, 'viewName' | 'viewConfig' | 'setActiveElement'>;

const PREVIEW_HEIGHT = 200;
const USUAL_ZOOM = 15;
const WORLD_ZOOM = 1;

/** Chooses where something is, and from how far away it can be seen. */
export class PositionPicker extends Panel {
  override id = 'uxPositionPicker';
  override cls = 'positionPicker';
  override backgroundNoForm = true;
  override viewConfig: PositionPickerConfig = {};
  position?: Position;
  /** false: there is none to choose. */
  radius?: number | false;
  radiusModel: RadiusStep[] = [];
  /** The map's picture can be drawn. */
  mapInitialized = false;
  /** Runs before the map opens. */
  onBeforeShow?: (picker: this) => void;

  slider?: Slider;
  promotion?: ItemPromotionsSettings;
  private changeRow!: TextFieldOption;
  private preview!: MapIcon;
  private select?: SelectField;
  private statistics?: HeaderElement;
  private hasStatistics = false;

  protected override initComponent(): void {
    super.initComponent();
    const { position, radius, autoPosition } = this.viewConfig;
    this.radius = radius ? radius.value : false;
    this.radiusModel = [...(radius?.options ?? [])];
    if (position instanceof Position) this.position = position;
    else if (position?.length === 2) this.position = getLocationObject([position[0], position[1]]);
    this.buildItems();
    this.listenTo(App, 'googleInitialized', () => this.renderMap());
    this.listenTo(App, 'online', () => this.renderMap());
    this.listenTo(App, 'offline', () => this.renderMap());
    // The row has the width of the block, and a height that doesn't follow from the map's.
    const observer = new ResizeObserver(() => this.onViewReady());
    observer.observe(this.changeRow.el);
    this.own(() => observer.disconnect());
    if (autoPosition && !this.position) this.findPosition();
  }

  // --------------------------------------------------------------------------------------------------- what it is made of

  private buildItems(): void {
    const { label = text('item.position.change'), radiusSlider, infoElement, promotion } = this.viewConfig;
    this.changeRow = TextFieldOption.create({
      label,
      hasNarrow: true,
      hidden: this.radius === PRIVATE,
      handler: () => this.showMap(),
    });
    this.preview = MapIcon.create({ ariaLabel: label, hidden: true, clickFunction: () => this.showMap() });
    this.add(this.changeRow, this.preview);
    if (radiusSlider) this.addDocked(this.createSlider());
    else this.add(this.createSelect());
    if (promotion) {
      this.promotion = this.createPromotion(promotion.scope);
      this.promotion.setVisible(this.hasRadius());
      this.add(this.promotion);
    }
    if (infoElement) {
      this.statistics = HeaderElement.create({
        title: text('item.edit.statistics'),
        orient: 'vertical',
        infoFromUrl: infoElement,
        hidden: true,
        listeners: { onload: () => this.onStatistics() },
      });
      this.add(this.statistics);
    }
  }

  /** Without an answer, there is nothing to head. */
  private onStatistics(): void {
    this.hasStatistics = true;
    this.statistics?.setVisible(this.hasRadius());
    this.doComponentLayout();
  }

  private createSlider(): Slider {
    const { radiusModel } = this;
    const value = this.getIndexFromRadiusModel();
    const slider = Slider.create({
      id: 'sliderVisiblitly',
      cls: 'sliderVisiblitly',
      dock: 'bottom',
      maxValue: radiusModel.length - 1,
      value,
      label: radiusModel[value]?.text,
    });
    slider.addListener({
      drag: (_slider, _thumb, index) => void slider.setLabel(radiusModel[index]?.text),
      change: (_slider, _thumb, index) => {
        const step = radiusModel[index];
        if (!step) return;
        slider.setLabel(step.text);
        if (step.value !== this.radius) this.keepInPlace(slider, () => this.chooseRadius(step.value));
      },
    });
    this.slider = slider;
    return slider;
  }

  private createSelect(): SelectField {
    this.select = SelectField.create({
      name: 'interval',
      cls: 'listFormField alignRight',
      label: text('promo.add.radius'),
      options: this.radiusModel.map((step) => ({ ...step })),
      hiddenValue: this.radius === false ? undefined : this.radius,
      hidden: this.radius === false,
    });
    this.select.addListener('change', (_select, value) => this.chooseRadius(Number(value)));
    return this.select;
  }

  private createPromotion(scope: ItemForm): ItemPromotionsSettings {
    const item: Item = scope.viewConfig.itemObject;
    return ItemPromotionsSettings.create({
      id: 'promoSettings',
      viewConfig: {
        fieldset: false,
        info: false,
        value: item.getConfig('isPublicPromote'),
        itemName: item.name,
        itemDescription: item.info,
        picture: item.getDisplayPic()?.reference,
        history: scope.viewConfig,
        itemObject: item,
        scope,
        onChange: (value) => {
          item.setConfig('isPublicPromote', value);
          this.doComponentLayout();
        },
      },
    });
  }

  // -------------------------------------------------------------------------------------------------------- the position

  private findPosition(): void {
    getMyPosition({
      callback: (position) => {
        if (position && !this.position && !this.isDestroyed) this.takePosition(position, true);
      },
    });
  }

  private takePosition(position: Position, automatic?: boolean): void {
    this.setPosition(position);
    this.viewConfig.onPositionChange?.(position, automatic);
  }

  getPosition(): Position | undefined {
    return this.position;
  }

  setPosition(position: Position | undefined): void {
    this.position = position;
    this.renderMap();
  }

  /** Opens the map, on which the user picks the place. */
  showMap(): void {
    this.onBeforeShow?.(this);
    const { position, viewConfig } = this;
    const mapOptions: MapViewConfig = {
      callback: (picked) => this.takePosition(picked),
      ...viewConfig.mapOptions,
      centerMap: !position,
      location: position,
      markers: position && [{ position, draggable: true }],
    };
    openMap(mapOptions);
    this.changeRow.removeClicked();
  }

  // ---------------------------------------------------------------------------------------------------------- the radius

  /** Somebody may find the thing from outside, or there is no radius to choose. */
  private hasRadius(): boolean {
    return this.radius !== undefined && this.radius !== false && this.radius !== PRIVATE;
  }

  getRadius(): number | false | undefined {
    return this.radius;
  }

  getIndexFromRadiusModel(): number {
    return getIndexFromRadiusModel(this.radius, this.radiusModel);
  }

  private chooseRadius(radius: number): void {
    this.setRadius(radius);
    this.viewConfig.onRadiusChange?.(radius);
  }

  setRadius(radius: number): void {
    this.radius = radius;
    const isPrivate = radius === PRIVATE;
    this.changeRow.setVisible(!isPrivate);
    this.promotion?.setVisible(!isPrivate);
    this.statistics?.setVisible(!isPrivate && this.hasStatistics);
    if (isPrivate) {
      this.preview.hide();
      this.promotion?.checkboxPromote.setValue(0);
    }
    this.select?.setValue(radius);
    this.doComponentLayout();
    this.onViewReady();
  }

  /** What comes and goes above the slider doesn't take it away from the finger. */
  private keepInPlace(slider: Slider, change: () => void): void {
    const { top } = slider.el.getBoundingClientRect();
    change();
    const scroller = findScroller(this.el);
    if (!scroller) return;
    const position = Math.max(0, scroller.getOffset().y + slider.el.getBoundingClientRect().top - top);
    // A short page gets the room to be scrolled that far.
    scroller.minHeight = position && scroller.container.clientHeight + position;
    scroller.scrollTo({ y: position });
  }

  // --------------------------------------------------------------------------------------------------- the map's picture

  /** The block has its place on the page, or another size. */
  override onViewReady(): void {
    const { clientWidth } = this.body;
    if (clientWidth === 0) return;
    const { width, height } = getMapLinkSize({ width: clientWidth, height: PREVIEW_HEIGHT });
    this.preview.setIconSize(width, height);
    this.mapInitialized = true;
    this.renderMap();
  }

  renderMap(): void {
    const { position, radius, viewConfig } = this;
    if (this.isDestroyed || !this.mapInitialized || radius === PRIVATE) return;
    const hasPlace = position !== undefined || viewConfig.defaultLocation === true;
    this.preview.setVisible(hasPlace);
    if (!hasPlace) return;
    if (App.config.hasConnection) this.enableGoolgeMaps();
    else this.disableGoogleMaps();
    const hasCircle = typeof radius === 'number' && radius > 0;
    this.preview.map.setPicture({
      location: position ?? getNearByLocation(),
      circle: hasCircle ? radius : 0,
      zoom: hasCircle ? undefined : radius === UNIVERSAL ? WORLD_ZOOM : USUAL_ZOOM,
    });
  }

  enableGoolgeMaps(): void {
    this.preview.setDisabled(this.disabled);
  }

  /** The picture says by itself that it is offline. */
  disableGoogleMaps(): void {
    this.preview.disable();
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    this.slider?.setDisabled(disabled);
    this.preview?.setDisabled(disabled || !App.config.hasConnection);
  }
}
