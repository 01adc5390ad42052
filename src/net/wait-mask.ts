/*
 * Finds the element that a caller means and lays a mask over it or takes it off again. Both ways
 * go through the same lookup, so hiding needs a target that leads to the same element as the one
 * given for showing. Apart from that, one progress bar is kept in module state: built on first
 * use, then only hidden and shown again.
 */
import './wait-mask.css';
import { Component } from '../base/component.ts';
import { mask, unmask } from '../base/dom.ts';
import { markup } from '../base/markup.ts';
import { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { isRegistered, lookup } from '../base/registry.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import type { Wait, WaitOptions } from './request.ts';

/** Covers a part of the page, or all of it, while something runs. An element has one mask, however often it is asked. */
export function showWait(wait: Wait): void {
  const options = toOptions(wait);
  const covered = getCovered(options.target);
  covered.classList.add('appMask');
  covered.setAttribute('aria-busy', 'true');
  const text = options.text?.trim();
  mask(covered, {
    message: options.onlyMask
      ? undefined
      : markup`${spinnerMarkup()}<span class="x-loading-msg" role="status">${text}</span>`,
    messageCls: 'x-mask-loading',
    cls: `ux-mask${options.transparent === false ? ' notTransparent' : ''}`,
  });
}

export function hideWait(target?: WaitOptions['target']): void {
  const covered = getCovered(target);
  covered.removeAttribute('aria-busy');
  unmask(covered);
}

/**
 * A string becomes the text. What is neither a string nor an object gives empty options, and these
 * cover the whole page without a text.
 */
export function toOptions(wait: Wait): WaitOptions {
  if (typeof wait === 'string') return { text: wait };
  return typeof wait === 'object' ? wait : {};
}

/**
 * A screen is covered on its body only, so it is tested before the general component, whose whole
 * element is taken. Without a target, the page body stands in until a viewport is registered.
 */
function getCovered(target?: WaitOptions['target']): HTMLElement {
  if (target instanceof PanelLifecycle) return target.getBody();
  if (target instanceof Component) return target.el;
  if (target) return target;
  return isRegistered('viewport') ? lookup('viewport').getBody() : document.body;
}

let bar: HTMLElement | undefined;

/** The thin line at the top of the page that pictures being sent fill. */
export function setProgress(fraction: number): void {
  if (!bar) {
    bar = document.createElement('div');
    bar.id = 'progressBar';
    bar.setAttribute('role', 'progressbar');
    const line = document.createElement('div');
    line.id = 'progressBarLine';
    line.className = 'ux-background-decline';
    bar.append(line);
    document.body.append(bar);
  }
  // At 0.256 the bar is announced as 26 but drawn 25.6% wide: only the spoken value is rounded.
  bar.setAttribute('aria-valuenow', String(Math.round(fraction * 100)));
  (bar.firstElementChild as HTMLElement).style.width = `${fraction * 100}%`;
  bar.classList.remove('x-hidden');
}

export function hideProgress(): void {
  bar?.classList.add('x-hidden');
}
