import './app-header.css';
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';

/** The application's sign and its name, above what is about the application itself. */
export function createAppHeader(name = 'web_korvalta_name_left.png'): Component {
  const [icon, logo] = [getImageUrl('iconApp.png'), getImageUrl(name)];
  return Component.create({
    cls: 'appHeader',
    html: markup`<img class="appIcon" src="${icon}" alt=""><img class="appName" src="${logo}" alt="${text('app.name')}">`,
  });
}
