/*
 * Builds the name, description and picture controls of an item's form. The two text fields share
 * one pattern: they start with the value in viewConfig.itemObject and hand what is typed to
 * writeText, which updates that copy if the value differs. The picture strip writes nothing
 * itself; a tap opens panelPicture with the same viewConfig, so that screen gets the same copy.
 */
import { openView } from '../base/views.ts';
import type { PictureEntry } from '../components/pictures/picture-entry.ts';
import { PictureLib } from '../components/pictures/picture-strip.ts';
import { MOST_LETTERS } from '../core/text-lengths.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { TextField } from '../toolkit/text-field.ts';
import type { ItemFormPage } from './item-form-page.ts';

/** The fields for what an item is called and looks like. Each writes into the item that the given screen edits. */

export function createNameField({ viewConfig }: ItemFormPage, placeHolder = text('item.name')): TextField {
  // The copy is taken once, when the field is made. A save puts a new copy into viewConfig, so the
  // field has to be made again after that to write into the right one.
  const { itemObject, disabled = false } = viewConfig;
  const field = TextField.create({
    name: 'name',
    placeHolder,
    required: true,
    maxLength: MOST_LETTERS.itemName,
    autoCapitalize: true,
    disabled,
    value: itemObject.name,
  });
  const write = (): void => writeText(itemObject, 'name', field.getValue());
  // The change event covers what arrives without a key, such as pasted text; after a keyup it
  // finds the value already written and does nothing.
  field.addListener({ keyup: write, change: write });
  return field;
}

export function createInfoField(
  { viewConfig }: ItemFormPage,
  placeHolder = text('item.edit.itemDecription'),
): TextAreaField {
  const { itemObject, disabled = false } = viewConfig;
  const field = TextAreaField.create({
    id: 'itemInfo',
    name: 'itemInfo',
    placeHolder,
    maxLength: MOST_LETTERS.itemInfo,
    autoCapitalize: true,
    disabled,
    value: itemObject.info ?? '',
  });
  const write = (): void => writeText(itemObject, 'info', field.getValue());
  field.addListener({ keyup: write, change: write });
  return field;
}

function writeText(item: Item, property: 'name' | 'info', value: string): void {
  if (item[property] !== value) item.updateValue(property, value);
}

/** The strip of pictures leads to the screen where they are chosen. */
export function createPictureField(screen: ItemFormPage, label = text('pictures')): PictureLib {
  const { viewConfig } = screen;
  const { itemObject, disabled = false } = viewConfig;
  const strip = PictureLib.create({
    id: 'itemFormPictures',
    name: 'itemFormPictures',
    label,
    viewConfig: { reverseAlignment: true, myPictureSheetOptions: { disabled } },
    handler: ({ id }) => {
      screen.setActiveElement(id);
      openView('panelPicture', viewConfig);
    },
  });
  // The strip starts with what the item already has, marked as saved; entries with an empty
  // reference are left out.
  strip.setPictures(
    (itemObject.getPictures() ?? [])
      .filter(({ reference }) => !reference.isEmpty())
      .map(({ reference }): PictureEntry => ({ status: 'saved', selectImage: reference })),
  );
  return strip;
}
