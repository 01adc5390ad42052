import type { Code } from '../../base/code.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import type { DevicePicture } from '../../core/device/bridge.ts';
import { device } from '../../core/device/device.ts';
import '../../core/device-controller.ts';
import { logDebug, logError, logInfo } from '../../core/log.ts';
import { text } from '../../core/texts.ts';
import { getUrl } from '../../core/urls.ts';
import { ImageClass } from '../../model/image.ts';
import type { ClientAnswer, Params } from '../../net/request.ts';

/** One of the pictures that belong together. An item's own pictures can be handed over as they are. */
export interface FileEntry {
  /** Only these are sent. */
  changed?: boolean;
  /** The empty picture, or none: the service deletes the one that it has. */
  reference?: ImageClass;
  pictureId?: Code;
  displayPic?: number;
}

export interface Upload {
  abort(): void;
}

export interface UploadProgress {
  loaded: number;
  total: number;
}

export interface UploadJob {
  /** The path on the service: "itemData", "userData", "tempPicture". */
  url: string;
  filesToUpload?: { files?: readonly FileEntry[]; displayPicObj?: FileEntry };
  /** Sent with every picture; the caller's `action` is kept. */
  paramsToSend?: Params;
  /** `setDisplayPic` false: the service isn't told which one is the main picture. `alertOnError`: the user is told. */
  fileUploadOptions?: { setDisplayPic?: boolean; alertOnError?: boolean };
  /** Runs once, at the end or after the first picture that couldn't be sent, with the last answer. */
  callback?: (success: boolean, answer: ClientAnswer, params: Params) => void;
  callbackOnStartRequest?: (upload: Upload, params: Params) => void;
  /** Without it, a bar shows the progress. */
  callbackOnProgress?: (upload: Upload, params: Params, progress: UploadProgress) => void;
}

/** On a phone: lets the user take a picture or choose one. In a browser a file field does that. */
export function chooseFile({ callback }: { callback: (picture: ImageClass) => void }): void {
  const getPhoto = (source: 'camera' | 'photoLibrary') => () =>
    dispatch({
      controller: 'controllerDevice',
      action: 'getPhoto',
      source,
      callback: (picture: DevicePicture) => callback(ImageClass.from(picture)),
    });
  const config = {
    cancel: true,
    elements: [
      { text: text('photo.from.camera'), handler: getPhoto('camera') },
      { text: text('photo.from.album'), handler: getPhoto('photoLibrary') },
    ],
  };
  dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
}

/** Sends pictures one after the other, then which of them is the main one. Several jobs can run side by side. */
export async function uploadPictures(job: UploadJob): Promise<void> {
  const { filesToUpload = {}, fileUploadOptions = {}, callback } = job;
  const params = job.paramsToSend ?? {};
  const files = filesToUpload.files?.filter(({ changed }) => changed) ?? [];
  let answer: ClientAnswer = { success: true };
  for (const [index, entry] of files.entries()) {
    Object.assign(params, describe(entry, params.action));
    logDebug('Sending a picture', params);
    answer = await sendPicture({ callbackOnProgress: showProgress(index, files.length), ...job }, params, entry);
    if (!answer.success) break;
  }
  if (!job.callbackOnProgress) lookup('controllerApp').hideProgress();
  if (answer.success && fileUploadOptions.setDisplayPic !== false) answer = await sendMainPicture(job, params);
  const success = answer.success === true;
  if (!success) {
    logError(`The pictures were not accepted by "${job.url}"`, answer);
    // Without a connection, the user has been told already.
    if (fileUploadOptions.alertOnError && App.config.hasConnection) tellPicturesFailed();
  }
  callback?.(success, answer, params);
}

/** Fills the bar at the top of the page, when nobody else follows the progress. */
function showProgress(index: number, count: number): UploadJob['callbackOnProgress'] {
  return (_upload, _params, { loaded, total }) =>
    lookup('controllerApp').setProgress({ percentage: (index + loaded / total) / count });
}

/** Sends one picture by itself. */
export function uploadPicture(picture: ImageClass, job: Omit<UploadJob, 'filesToUpload'>): void {
  uploadPictures({ ...job, filesToUpload: { files: [{ changed: true, reference: picture }] } });
}

/** Pictures that aren't with the service yet can be sent again by saving again. */
export function tellPicturesFailed(): void {
  alert({ title: text('general.server.error.title'), msg: text('general.error.pictures.text'), ui: 'decline' });
}

function describe({ reference, pictureId, displayPic }: FileEntry, action: unknown): Params {
  return {
    action: action ?? 'addPicture',
    pictureId: pictureId ?? '',
    displayPic: displayPic ?? 0,
    cropInfo: reference?.cropInfo ? JSON.stringify(reference.cropInfo) : '',
  };
}

function sendPicture(job: UploadJob, params: Params, { reference }: FileEntry): Promise<ClientAnswer> {
  const source = reference?.isEmpty() ? '' : reference?.getSource(false);
  return device.deviceReady && source ? transferFile(job, params, source) : request(job, params, reference?.file);
}

function request({ url, callbackOnStartRequest, callbackOnProgress }: UploadJob, params: Params, file?: Blob) {
  return new Promise<ClientAnswer>((resolve) =>
    lookup('TreeStore').synchronize({
      url,
      params,
      file,
      isEntry: true,
      blockRequests: true,
      callbackOnStartRequest,
      callbackOnProgress,
      callbackFunction: resolve,
    }),
  );
}

/** A phone sends the file itself. */
async function transferFile(job: UploadJob, params: Params, source: string): Promise<ClientAnswer> {
  const address = getUrl(job.url);
  logInfo(`The device sends a picture to ${address}`);
  try {
    const transfer = device.uploadFile({
      source,
      address,
      fileField: 'file',
      mimeType: 'image/jpeg',
      params,
      onProgress: (progress) => job.callbackOnProgress?.(transfer, params, progress),
    });
    job.callbackOnStartRequest?.(transfer, params);
    return Object(JSON.parse(await transfer.response));
  } catch (error) {
    logError('The device could not send the picture', String(error));
    return { success: false, noAnswer: true };
  }
}

function sendMainPicture({ url, filesToUpload }: UploadJob, params: Params): Promise<ClientAnswer> {
  Object.assign(params, { action: 'setDisplayPicture', displayPic: filesToUpload?.displayPicObj?.pictureId ?? '' });
  return new Promise((callbackFunction) =>
    dispatch({ controller: 'controllerApp', action: 'send', url, params, callbackFunction }),
  );
}
