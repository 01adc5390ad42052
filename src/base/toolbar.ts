import './toolbar.css';
import { Container, type Layout } from './container.ts';

/** A row of buttons at an edge of a panel. */
export class BaseToolbar extends Container {
  override baseCls = 'x-toolbar';
  override dock: 'top' | 'bottom' | undefined = 'top';
  override layout: Layout = { type: 'horizontal', align: 'center' };
}
