/*
 * Shows picture strips in forms of normal and narrow width, and opens the picture screen of an
 * item. The strips share one TemporaryUploads, so a single Save waits for the uploads of them all
 * and logs the collected changes or the failure. Requests go to a fake TreeStore that reports
 * progress and then answers by timer, and screens are opened by a fake view controller. These
 * fakes are registered before the first strip is built.
 */
import { Button } from '../../src/base/button.ts';
import { registerFake } from '../../src/base/testing/registry-fake.ts';
import { getView, openView } from '../../src/base/views.ts';
import '../../src/components/pictures/item-picture-screen.ts';
import '../../src/components/pictures/photo-viewer.ts';
import '../../src/components/pictures/picture-crop.ts';
import '../../src/components/pictures/picture-selection.ts';
import type { PictureEntry } from '../../src/components/pictures/picture-entry.ts';
import { PictureLib } from '../../src/components/pictures/picture-strip.ts';
import { TemporaryUploads } from '../../src/components/pictures/temporary-uploads.ts';
import { ImageClass } from '../../src/model/image.ts';
import { Item } from '../../src/model/item.ts';
import type { ServerRequest } from '../../src/net/request.ts';
import { hideProgress, setProgress } from '../../src/net/wait-mask.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import type { Stage } from '../stage.ts';

const PICTURES = ['cat_car', 'cat_boat', 'cat_flat', 'korvalta_bg_001_s', 'korvalta_bg_004_s'];

/** The pictures of a form and of an item. Of the new ones that are sent, every third is refused. */
export default ({ show, log }: Stage): void => {
  registerShell();
  const uploads = new TemporaryUploads();
  // A label also switches to the reversed alignment; without one the strip keeps the normal one.
  // count takes pictures from the start of PICTURES, so 5 shows them all and 0 gives an empty
  // strip.
  const row = (count: number, label = '', disabled = false): PictureLib => {
    const myPictureSheetOptions = { disabled, title: label };
    const strip = PictureLib.create({
      label,
      viewConfig: { uploads, reverseAlignment: label !== '', myPictureSheetOptions },
    });
    strip.setPictures(PICTURES.slice(0, count).map(createEntry));
    return strip;
  };
  show('In a form', FieldSet.create({ items: [row(0), row(2), row(0, 'Pictures'), row(3, 'Receipts')] }));
  show(
    'In a narrow one',
    FieldSet.create({ width: 250, items: [row(5, 'Pictures'), row(2, 'Only to look at', true)] }),
  );
  const save = (): void =>
    uploads.waitForPictureUpload({
      callback: (changes) => log('saved', JSON.stringify(changes)),
      onFailure: () => log('not saved'),
    });
  show('New pictures are sent at once', Button.create({ text: 'Save', ui: 'confirm', handler: save }));

  const open = (): void => openView('panelPicture', { itemObject: new Item({ name: 'Camper van' }) });
  show("An item's pictures", Button.create({ text: 'Open', handler: open }));
};

/**
 * The ending follows from the name: cat_car becomes /res/images/cat_car.png, korvalta_bg_001_s
 * becomes /res/images/korvalta_bg_001_s.jpg. A new name in PICTURES has to keep to this.
 */
function createEntry(name: string): PictureEntry {
  const end = name.startsWith('cat') ? 'png' : 'jpg';
  return { status: 'saved', uploadId: name, selectImage: ImageClass.from(`/res/images/${name}.${end}`) };
}

function registerShell(): void {
  // Counts the requests of all strips together, so which picture is refused depends on the order
  // of sending and not on the strip.
  let sent = 0;
  registerFake('controllerInstructions', { showMessages: ({ messages }) => console.info(messages) });
  registerFake('controllerApp', { setProgress: ({ percentage }) => setProgress(percentage), hideProgress });
  registerFake('TreeStore', {
    synchronize: ({ file, params = {}, callbackOnProgress, callbackFunction }: ServerRequest) => {
      // A request without a file counts as size 0, and its progress is then reported as 0 of 0.
      const { size: total = 0 } = file ?? {};
      // One report after half a second, at half the size: 1500 of 3000 bytes. The object with
      // abort takes the place of the running request.
      setTimeout(() => callbackOnProgress?.({ abort() {} }, params, { loaded: total / 2, total }), 500);
      sent += 1;
      // Requests 1 and 2 succeed as 1.jpg and 2.jpg, 3 fails, 4 becomes 4.jpg. The answer is made
      // now and not inside the timer, so uploads that overlap keep their own number.
      const answer = sent % 3 === 0 ? { success: false } : { success: true, temp_file: `${sent}.jpg` };
      setTimeout(() => callbackFunction?.(answer, undefined, params), 1500);
    },
  });
  registerFake('controllerViews', {
    showView: ({ view, config }) => {
      const isSheet = view !== 'panelPicture' && view !== 'panelPhoto';
      // The fixed options come after the spread and so win over the same names in config. A view
      // that is not registered yields nothing, and the call ends quietly.
      const screen = getView(view)?.create({ ...config, floating: true, fullscreen: !isSheet });
      if (!screen) return;
      if (!isSheet) screen.addCls('popUpView');
      screen.el.style.background = 'var(--kv-page)';
      screen.viewConfig.backButtonHandler = () => void screen.hide();
      // The two full screens get their content built here, before they are shown; for sheets this
      // step is left out.
      if (!isSheet) screen.initComponentContent();
      screen.show();
    },
  });
}
