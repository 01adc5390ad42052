/*
 * Lets the user set one colour in three ways: by a slider for the hue, by a slider for the shade,
 * or by typing its code. Whatever changes it ends in `display`, which stores the colour and brings
 * the swatch, the code and both sliders into line. The hue is kept beside the colour, because
 * black, white and greys don't contain one. The caller gets the colour when the user goes back.
 */
import './color-sheet.css';
import { Component } from '../base/component.ts';
import { registerView } from '../base/views.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { Slider } from '../toolkit/slider.ts';
import { TextField } from '../toolkit/text-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { getHue, getShade, mixHue, type Rgb, readColor, writeColor } from './colors.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetColorPicker: ViewSheetColorPicker;
  }
}

export interface ColorSheetConfig {
  /** The colour that it begins with, "#ff8f61" or as a computed style. */
  color?: string;
  title?: string;
  /** Gets the colour when the user goes back, "#ff8f61". */
  callback?: (color: string) => void;
}

const FIRST_COLOR = 'rgb(255, 143, 97)';
/** The slider's steps from the pure hue to black, and to white. */
const SHADES = 100;

/** Lets the user choose a colour: its hue, then how dark or light it is; or by its code. */
export class ViewSheetColorPicker extends Sheet {
  override cls = 'mapClass colorSheet';
  override tabletWidth = 400;
  /** As high as its two cards. */
  override tabletHeight = 312;
  override showViewRendered = true;
  declare viewConfig: Sheet['viewConfig'] & ColorSheetConfig;

  private color: Rgb = [0, 0, 0];
  /**
   * In degrees. The shades are mixed from it, so it must be set before `display` is called.
   */
  private hue = 0;
  private readonly swatch = Component.create({ cls: 'infoPic' });
  /**
   * The sliders and the code field don't exist until the content is built; `display` needs all
   * three.
   */
  private hues!: Slider;
  private shades!: Slider;
  private code!: TextField;
  /** The sliders follow the colour, not the other way round. */
  private isShowing = false;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.swatch],
        titleBottom: this.viewConfig.title,
      }),
    );
  }

  override initComponentContent(): void {
    if (this.componentContentInitialized) return;
    const { color = FIRST_COLOR } = this.viewConfig;
    this.buildStrips();
    this.code = TextField.create({
      ariaLabel: 'Hex',
      cls: 'listFormField',
      required: true,
      maxLength: 7,
      showMaxLengthIndicator: false,
      listeners: { keyup: () => this.onCode(), change: () => this.onCode() },
    });
    this.add(
      FieldSet.create({ items: [this.hues, this.shades] }),
      FieldSet.create({ cls: 'sky', title: 'Hex', items: [this.code] }),
    );
    // An unfinished code such as "#12" gives no colour and falls back to white, which is the hue 0
    // at the shade 1.
    this.setColor(readColor(color) ?? mixHue(0, 1));
    sendEventTracking({ page: 'sheetColorPicker' });
    super.initComponentContent();
  }

  private buildStrips(): void {
    this.hues = Slider.create({ cls: 'colorPalette hues', ariaLabel: text('color.hue'), maxValue: 360 });
    this.shades = Slider.create({
      cls: 'colorPalette',
      ariaLabel: text('color.shade'),
      minValue: -SHADES,
      maxValue: SHADES,
    });
    // Shows the pure hue, so a new hue takes the shade back to the middle, whatever it was before.
    const pickHue = (hue: number): void => {
      this.hue = hue;
      this.display(mixHue(hue));
    };
    const mix = (shade: number): Rgb => mixHue(this.hue, shade / SHADES);
    this.hues.addListener({
      drag: (_slider, _thumb, hue) => pickHue(hue),
      change: (_slider, _thumb, hue) => this.isShowing || pickHue(hue),
    });
    this.shades.addListener({
      // The hue is kept during the drag, so the finger can pass through black or white and still
      // find the same shades on its way back.
      drag: (_slider, _thumb, shade) => this.display(mix(shade)),
      // At rest the hue is taken from the colour itself. Coming to rest on black or white
      // therefore sets it to 0, and the strip then offers shades of red.
      change: (_slider, _thumb, shade) => this.isShowing || this.setColor(mix(shade)),
    });
  }

  private onCode(): void {
    const color = readColor(this.code.getValue());
    // Compared as codes, so "#0080FF" for the colour already shown changes nothing. Without this,
    // a key that leaves the text alone would still work out the hue again from rounded channels.
    if (color && writeColor(color) !== writeColor(this.color)) this.setColor(color);
  }

  /** Another colour, with the shades of its hue. */
  private setColor(color: Rgb): void {
    this.hue = getHue(color);
    this.display(color);
  }

  private display(color: Rgb): void {
    const code = writeColor(color);
    this.color = color;
    this.swatch.el.style.background = code;
    this.shades.el.style.setProperty('--hue', `hsl(${this.hue} 100% 50%)`);
    // A text that is already right isn't written again. "#00FF00" differs from "#00ff00" and is
    // replaced.
    if (this.code.getValue() !== code) this.code.setValue(code);
    // Moving the sliders may report a change as if the user had made it. Unguarded, the hue slider
    // would then replace a mixed colour with its pure hue.
    this.isShowing = true;
    moveTo(this.hues, this.hue);
    // For "#ff8f61" the least channel is 97 and the largest 255, so the shade is 97 / 255, and the
    // slider goes to about 38 on the white side.
    moveTo(this.shades, getShade(color) * SHADES);
    this.isShowing = false;
  }

  override doBackAction(): void {
    // The colour is handed over before the base class goes on with closing.
    this.viewConfig.callback?.(writeColor(this.color));
    super.doBackAction();
  }
}

/** A slider under the finger stays there. */
function moveTo(slider: Slider, value: number): void {
  // During a drag the thumb already stands where the finger put it; setting a value worked out
  // from rounded channels could shift it.
  if (!slider.getThumb()?.draggable.dragging) slider.setValue(value);
}

registerView('panelSheetColorPicker', ViewSheetColorPicker);
