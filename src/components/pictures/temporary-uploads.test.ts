/*
 * Tests how `TemporaryUploads` sends new pictures and when it lets a waiting form go on. The fake
 * `TreeStore` answers nothing by itself: it collects open requests in `requests`, and a test
 * settles them by file name with `answer`, in the order it likes. An answered request leaves the
 * list, so an empty list means that nothing is being sent. The mocks and the uploads are made
 * fresh or cleared before each test, since the expectations count calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import type { TemporaryPictureAnswer } from '../../core/protocol.ts';
import { ImageClass } from '../../model/image.ts';
import type { ServerRequest } from '../../net/request.ts';
import { sendEntry } from '../send-entry.ts';
import { createEntry, type PictureEntry } from './picture-entry.ts';
import { TemporaryUploads } from './temporary-uploads.ts';

let requests: { name: string; request: ServerRequest; abort: () => void }[];
let uploads: TemporaryUploads;
const setProgress = vi.fn();
const hideProgress = vi.fn();
const showMessages = vi.fn();
const callback = vi.fn();
const onFailure = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  requests = [];
  uploads = new TemporaryUploads();
  registerFake('controllerApp', { setProgress, hideProgress });
  registerFake('controllerInstructions', { showMessages });
  registerFake('TreeStore', {
    synchronize: (request) => {
      const { name } = request.file as File;
      const abort = (): void => answer(name, false);
      // Is in the list before the start is reported, because `abort` finds the request there by
      // its name.
      requests.push({ name, request, abort });
      request.callbackOnStartRequest?.({ abort }, {});
    },
  });
});

/**
 * Each file has 100 bytes, which the test of the progress bar calculates with.
 */
const picture = (name: string): PictureEntry =>
  createEntry(ImageClass.from({ file: new File([new Uint8Array(100)], name), source: `blob:${name}` }));

function answer(name: string, success = true): void {
  const index = requests.findIndex((sent) => sent.name === name);
  // Taken out before its callback runs, as that may lead to the same picture being sent again
  // under the same name.
  const [sent] = requests.splice(index, 1);
  sent?.request.callbackFunction?.(
    (success ? { success, temp_file: `temp-${name}` } : { success }) as TemporaryPictureAnswer,
    undefined,
    {},
  );
}
const wait = (): void => uploads.waitForPictureUpload({ callback, onFailure });
const saved: PictureEntry = { status: 'saved', picCode: 1, uploadId: 'x.jpg', selectImage: ImageClass.from('x.jpg') };

test('each file lands on its entry, in whatever order the answers come', async () => {
  const list = [{ ...saved, status: 'deleted' } as PictureEntry, saved, picture('a'), picture('b')];
  uploads.uploadPictures({ data: list });
  wait();
  answer('b');
  answer('a');
  await until(() => expect(callback).toHaveBeenCalledOnce());
  const added = ['a', 'b'].map((name) => ({ picCode: undefined, reference: `temp-${name}`, status: 'new' }));
  // The saved picture is no change and is left out. The deleted one is named by its old reference,
  // and the new ones keep the order of the form although b was answered first.
  expect(callback).toHaveBeenCalledWith([{ picCode: 1, reference: 'x.jpg', status: 'deleted' }, ...added], added);
  // The form could not be saved, and is sent once more.
  wait();
  expect(callback.mock.calls[1]).toEqual(callback.mock.calls[0]);
});

test('after a failure the user is told once, and saving again sends only what is missing', async () => {
  uploads.uploadPictures({ data: [picture('a'), picture('b')], postParams: { client: 'promotion' } });
  answer('a');
  answer('b', false);
  wait();
  await until(() => expect(onFailure).toHaveBeenCalledOnce());
  // The first waiting only reports the failure of b; it doesn't send the picture again by itself.
  expect([showMessages.mock.calls.length, requests, callback.mock.calls]).toEqual([1, [], []]);

  wait();
  // That report has marked b as failed, which is what makes the second waiting send it. The
  // reference of a is kept.
  await until(() => expect(requests.map(({ name }) => name)).toEqual(['b']));
  // The parameters given to `uploadPictures` are remembered for the later try.
  expect(requests[0]?.request.params).toMatchObject({ client: 'promotion', id: expect.any(Number) });
  answer('b');
  await until(() => expect(callback.mock.lastCall?.[1]).toHaveLength(2));
});

test('whoever reads why a picture can’t be sent while he waits hears nothing more', async () => {
  uploads.uploadPictures({ data: [picture('a'), picture('b')] });
  // Refuses the oldest open request and says that the user has already been told why.
  const refuse = (): void =>
    requests.shift()?.request.callbackFunction?.({ success: false, isTold: true }, undefined, {});
  const onChange = vi.fn();
  uploads.addListener('change', onChange);
  refuse();
  answer('b');
  // Both answers have to be in before the waiting starts, because only then does the refusal count
  // as read earlier.
  await until(() => expect(onChange).toHaveBeenCalledTimes(2));
  wait();
  // Starting to wait forgets what was told before, so the failure is announced once more.
  await until(() => expect(showMessages, 'that was before').toHaveBeenCalledOnce());
  wait();
  await until(() => expect(requests).toHaveLength(1));
  refuse();
  await until(() => expect(onFailure).toHaveBeenCalledTimes(2));
  // This time the refusal came during the waiting: the form hears of the failure, but no second
  // message appears.
  expect(showMessages).toHaveBeenCalledOnce();
});

test('one bar shows how far all of them are, and goes with the last one', async () => {
  uploads.uploadPictures({ data: [picture('a'), picture('b')] });
  const report = (loaded: number): void =>
    requests[0]?.request.callbackOnProgress?.({ abort() {} }, {}, { loaded, total: 120 });
  report(50);
  // 50 of the 200 bytes of both files. The total of 120 in the report isn't used, only the file
  // sizes are.
  expect(setProgress).toHaveBeenLastCalledWith({ percentage: 0.25 });
  answer('a', false);
  answer('b', false);
  await until(() => expect(hideProgress).toHaveBeenCalled());
  // Once for the report and once after the answer for a, while b was still pending. The answer for
  // b hides the bar instead.
  expect(setProgress).toHaveBeenCalledTimes(2);
});

test('leaving the form breaks off what is still being sent', async () => {
  uploads.uploadPictures({ data: [picture('a'), picture('b')] });
  uploads.cancelUploadPictures();
  expect(requests).toEqual([]);
  wait();
  // The pictures broken off are no longer in the list, so the form has nothing to wait for and is
  // called back at once with no changes.
  expect(callback).toHaveBeenCalledExactlyOnceWith([], []);
  expect(showMessages).not.toHaveBeenCalled();
});

test('a form that is left while it is saved still comes with its pictures, also by a second try', async () => {
  const form = { isLeft: true };
  uploads.uploadPictures({ data: [picture('a')] });
  sendEntry({
    send: (onEnd) => uploads.waitForPictureUpload({ callback, onFailure: onEnd, form }),
    form,
    onEnd: vi.fn(),
  });
  // Has no effect here, because the form is already waiting for its pictures.
  uploads.cancelUploadPictures();
  answer('a', false);
  await until(() => expect(showMessages).toHaveBeenCalledOnce());
  // Presses the first button of the message. As the form is left, the uploads only report the
  // failure, and `sendEntry` offers the second try.
  showMessages.mock.lastCall?.[0].messages[0].buttonConfig[0].callback();
  await until(() => expect(requests).toHaveLength(1));
  answer('a');
  await until(() => expect(callback.mock.lastCall?.[1]).toMatchObject([{ reference: 'temp-a' }]));
});
