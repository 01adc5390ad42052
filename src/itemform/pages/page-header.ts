import './page-header.css';
import { Component } from '../../base/component.ts';
import { setContent } from '../../base/markup.ts';
import { getImageUrl } from '../../core/urls.ts';
import { drawRowImage } from '../../toolkit/row-image.ts';

/** What a page of settings is good for, beside the sign of its records. */
export class PageHeader extends Component {
  override baseCls = 'itemPageHeader';
  /** The file of a stencil. */
  icon = '';
  info = '';

  protected override initComponent(): void {
    super.initComponent();
    const picture = document.createElement('div');
    picture.className = 'imageContainer';
    drawRowImage(picture, { img: getImageUrl(this.icon), mask: true });
    const info = document.createElement('p');
    setContent(info, this.info);
    this.el.append(picture, info);
  }
}
