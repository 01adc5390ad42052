/*
 * Builds the page that decides how an item can be found: the visibility fields, up to five tags, a
 * switch for anonymity and, where it is registered, a part for sharing. The base page supplies the
 * title bar, the switch rows and the rules for leaving. What is entered goes straight into the
 * copy of the item that the form saves, so there is no step that collects the values later. The
 * tags follow the item's `isPublic` setting through a callback handed to the visibility fields.
 */
import { registered } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { getVisibilityFieldSet } from '../../components/map/visibility-field-set.ts';
import { MandantConfig } from '../../core/tenant.ts';
import { MOST_LETTERS } from '../../core/text-lengths.ts';
import { text } from '../../core/texts.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { TextField } from '../../toolkit/text-field.ts';
import { ItemSettingsPage } from './settings-page.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemFormPublic: ViewItemFormPublic;
  }
}

const TAGS = ['tag1', 'tag2', 'tag3', 'tag4', 'tag5'] as const;

/** Who can find an item, by which words, and whether its members see each other. */
export class ViewItemFormPublic extends ItemSettingsPage {
  protected override readonly page = 'itemFormPublic';

  protected override getTitle(): string {
    return text('item.edit.visibility');
  }

  override initComponentContent(): void {
    const tags = this.createTags();
    // Anything but exactly 0 shows the tags, so both 1 and 2.5 do.
    const showTags = (): void => void tags.setVisible(this.item.getConfig('isPublic') !== 0);
    if (MandantConfig.getConfigValue('hasLocation')) this.add(getVisibilityFieldSet(this, showTags));
    this.add(tags, this.createAnonymity());
    const sharing = MandantConfig.getConfigValue('isIsolated')
      ? undefined
      : registered('FormSharing')?.getSharingFieldSet(this);
    if (sharing) this.add(sharing);
    // Sets the first state by hand. Without `hasLocation` nothing else on this page would call it.
    showTags();
    super.initComponentContent();
  }

  private createTags(): FieldSet {
    return FieldSet.create({
      title: text('item.edit.public.taginfo.title'),
      instructions: text('item.edit.public.taginfo'),
      items: TAGS.map((tag, index) => {
        const placeHolder = text(`item.edit.tags.${index + 1}.placeholder`, undefined, '');
        // A tag without a value gives an empty field instead of the word "undefined".
        const value = String(this.item[tag] ?? '');
        const field = TextField.create({ name: tag, placeHolder, value, maxLength: MOST_LETTERS.itemTag });
        // Asks for `this.item` at the time of typing, because a save puts another copy in its
        // place. A reference kept from the creation of the field would then write to the old one.
        const report = (): void => this.item.updateValue(tag, field.getValue());
        field.addListener({ keyup: report, change: report });
        return field;
      }),
    });
  }

  private createAnonymity(): FieldSet {
    const anonymity = this.createSwitch('isAnonymized', 'item.edit.anonymized');
    return FieldSet.create({
      hidden: MandantConfig.getConfigValue('isAnonymized', true) !== null,
      questionMark: () => this.explain([text('item.edit.anonymized'), 'item.edit.anonymized.info', anonymity]),
      items: [anonymity],
    });
  }
}

registerView('panelItemFormPublic', ViewItemFormPublic);
