/*
 * Drives picture uploads against faked controllers and devices, with the test in the service's
 * place. Requests land in `sent` and stay open until `next` takes the oldest and answers it, so a
 * test decides how a job goes on. On a phone, a picture with a source bypasses that list and goes
 * through the device's own upload, whose answer is set beforehand. `sent` and `showMessages` are
 * shared by the tests and emptied after each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { BrowserDevice } from '../../core/device/browser-device.ts';
import { useDevice } from '../../core/device/device.ts';
import type { TemporaryPictureAnswer } from '../../core/protocol.ts';
import { FakeDevice } from '../../core/testing/fake-device.ts';
import { ImageClass } from '../../model/image.ts';
import type { ClientAnswer, ServerRequest } from '../../net/request.ts';
import { chooseFile, uploadPicture, uploadPictures } from './file-upload.ts';

const sent: { fields: Record<string, unknown>; file?: Blob; answer: (answer: ClientAnswer) => void }[] = [];
const showMessages = vi.fn();

/**
 * Takes both the pictures and the word on which is the main one, so `sent` shows their common
 * order. The params are copied at that moment, because a job rewrites one params object for every
 * request it makes.
 */
const receive = ({ url, params, file, callbackFunction }: ServerRequest): void => {
  const answer = (given: ClientAnswer): void => callbackFunction?.(given, undefined, params ?? {});
  sent.push({ fields: { url, ...params }, file, answer });
};
const next = async (answer: ClientAnswer = { success: true }): Promise<Record<string, unknown> | undefined> => {
  await until(() => expect(sent).not.toEqual([]));
  const request = sent.shift();
  request?.answer(answer);
  return { ...request?.fields, file: request?.file };
};
const photo = (name: string): ImageClass => ImageClass.from({ file: new File([name], name), source: `blob:${name}` });

beforeEach(() => {
  useDevice(new BrowserDevice());
  registerFake('TreeStore', { synchronize: receive });
  registerFake('controllerApp', { send: receive, hideProgress() {} });
  registerFake('controllerInstructions', { showMessages });
});
afterEach(() => {
  sent.length = 0;
  showMessages.mockClear();
});

test("an item's changes go out one after the other, then its main picture", async () => {
  const callback = vi.fn();
  const chosen = photo('new.jpg');
  chosen.cropInfo = { scale: 2, x: -0.1, y: 0 };
  // Only entries marked as changed go out: picture 1 is skipped, and picture 4, whose reference is
  // empty, goes without a file.
  const files = [
    { pictureId: 1, reference: ImageClass.from('old.jpg'), displayPic: 0 },
    { pictureId: 2, reference: chosen, displayPic: 1, changed: true },
    { pictureId: 4, reference: ImageClass.from(null), displayPic: 0, changed: true },
  ];
  uploadPictures({
    url: 'itemData',
    paramsToSend: { itemCode: 7 },
    filesToUpload: { files, displayPicObj: files[1] },
    callback,
  });
  expect(await next()).toEqual({
    url: 'itemData',
    itemCode: 7,
    action: 'addPicture',
    pictureId: 2,
    displayPic: 1,
    cropInfo: '{"scale":2,"x":-0.1,"y":0}',
    file: chosen.file,
  });
  // Each picture writes all of its fields anew, or the crop of picture 2 would still stand in the
  // shared params here.
  expect(await next()).toMatchObject({
    action: 'addPicture',
    pictureId: 4,
    displayPic: 0,
    cropInfo: '',
    file: undefined,
  });
  expect(callback).not.toHaveBeenCalled();
  expect(await next()).toMatchObject({ action: 'setDisplayPicture', displayPic: 2, itemCode: 7 });
  expect(callback.mock.calls.map(([success]) => success)).toEqual([true]);
});

test('a refused picture ends the job, and the user is told where nobody else does', async () => {
  const callback = vi.fn();
  const files = [photo('a'), photo('b')].map((reference) => ({ reference, changed: true }));
  uploadPictures({ url: 'userData', filesToUpload: { files }, fileUploadOptions: { alertOnError: true }, callback });
  await next({ success: false });
  await until(() => expect(callback).toHaveBeenCalledOnce());
  expect(callback).toHaveBeenCalledWith(false, { success: false }, expect.objectContaining({ action: 'addPicture' }));
  expect([sent, showMessages.mock.calls.length]).toEqual([[], 1]);
});

test('jobs side by side hear of their own pictures, and keep their own action', async () => {
  const log: unknown[] = [];
  for (const tempKey of ['first', 'second']) {
    // Naming a main picture would overwrite `action` in the params, and 'insert' would be lost;
    // `setDisplayPic` false prevents that.
    uploadPicture(photo(tempKey), {
      url: 'chatDataUser',
      paramsToSend: { action: 'insert', tempKey },
      fileUploadOptions: { setDisplayPic: false },
      callback: (success, _answer, params) => log.push([params.tempKey, params.action, success]),
    });
  }
  // Both requests are already here, as a job runs up to its first request without waiting.
  // Answering them in reverse shows that each answer finds its own job.
  sent.reverse();
  await next();
  await next({ success: false });
  await until(() =>
    expect(log).toEqual([
      ['second', 'insert', true],
      ['first', 'insert', false],
    ]),
  );
});

test('on a phone, a picture is taken or chosen', async () => {
  const phone = new FakeDevice();
  phone.picture = { file: new File(['x'], 'boat.jpg'), source: 'file:///boat.jpg' };
  useDevice(phone);
  registerFake('controllerApp', { showWait() {}, hideWait() {} });
  // The sheet taps its first entry, the camera, as soon as it opens.
  registerFake('controllerViews', {
    showOptionSheet: ({ config }) => (config.elements[0] as { handler: () => void }).handler(),
  });
  const picture = await new Promise<ImageClass>((callback) => chooseFile({ callback }));
  expect(picture.getSource(false)).toBe('file:///boat.jpg');
});

describe('a phone sends the file itself', () => {
  // Takes a function, so that the rejected promise is made only when its case runs, not while the
  // table is built.
  const upload = async (uploadAnswer: () => Promise<string>): Promise<unknown[]> => {
    const phone = new FakeDevice();
    useDevice(phone);
    phone.uploadAnswer = uploadAnswer();
    // Without `setDisplayPic` false, an accepted picture would be followed by a request that
    // nobody answers here, and this promise would stay open.
    return new Promise((resolve) =>
      uploadPicture(ImageClass.from({ source: 'file:///a.jpg' }), {
        url: 'tempPicture',
        fileUploadOptions: { setDisplayPic: false },
        callback: (success, answer) =>
          resolve([success, (answer as TemporaryPictureAnswer).temp_file, phone.calls.map(([name]) => name)]),
      }),
    );
  };

  // An answer that isn't JSON makes the parsing throw and ends like a broken transfer: the job
  // reports success false instead of rejecting.
  test.each([
    ['accepted', async () => '{"success":true,"temp_file":"t.jpg"}', [true, 't.jpg']],
    ['refused', async () => '{"success":false}', [false, undefined]],
    ['answered with something else', async () => '<html>', [false, undefined]],
    ['broken off', () => Promise.reject(new Error('gone')), [false, undefined]],
  ])('and hears that it was %s', async (_, answer, expected) => {
    expect(await upload(answer)).toEqual([...expected, ['uploadFile']]);
  });
});
