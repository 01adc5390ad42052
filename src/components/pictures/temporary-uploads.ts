import type { Code } from '../../base/code.ts';
import { Observable } from '../../base/observable.ts';
import { lookup } from '../../base/registry.ts';
import type { TemporaryPictureAnswer } from '../../core/protocol.ts';
import type { SendingForm } from '../../core/returned-text.ts';
import { type ClientAnswer, NOT_SENT, type Params } from '../../net/request.ts';
import { tellPicturesFailed, uploadPicture } from './file-upload.ts';
import type { PictureEntry } from './picture-entry.ts';

/** A picture that has come or gone, as a form sends it. */
export interface PictureChange {
  picCode?: Code;
  reference?: string;
  status: PictureEntry['status'];
}

interface Waiting {
  /** All changes, and those of them that are new pictures. */
  callback: (changes: PictureChange[], added: PictureChange[]) => void;
  /** The user may save again, and has been told so, unless he has left the form. */
  onFailure: (answer: ClientAnswer) => void;
  form?: SendingForm;
}

interface UploadEvents {
  /** A picture has reached the service, or hasn't. */
  change: [entry: PictureEntry];
}

/**
 * Sends the new pictures of a form as soon as they are chosen; the service keeps them until the form is saved and names
 * them. Every form has an object of its own:
 *
 *     PictureLib.create({ viewConfig: { uploads: this.uploads } });
 *     this.uploads.waitForPictureUpload({ callback: (changes) => this.send(changes), onFailure: callback });
 */
export class TemporaryUploads extends Observable<UploadEvents> {
  uploadPicturesInProgress: PictureEntry[] = [];
  private postParams: Params = {};
  private waiting?: Waiting;
  /** Since somebody waits, the user has read why a picture can't be sent. */
  private isTold = false;

  /** The list is the form's own: what changes in it counts. */
  uploadPictures({ data, postParams = {} }: { data: PictureEntry[]; postParams?: Params }): void {
    if (data.length === 0) return;
    this.uploadPicturesInProgress = data;
    this.postParams = postParams;
    this.sendNewPictures();
  }

  /** Calls back when every new picture is with the service. Those that have failed before are sent again, the others not. */
  waitForPictureUpload(waiting: Waiting): void {
    this.waiting = waiting;
    this.isTold = false;
    this.sendNewPictures();
    this.goOn();
  }

  /** For a form that is left. What is being saved comes with all its pictures, also by a second try. */
  cancelUploadPictures(): void {
    if (this.waiting) return;
    const pending = this.newPictures.filter(({ uploadId }) => uploadId === 'pending');
    this.uploadPicturesInProgress = this.uploadPicturesInProgress.filter((entry) => !pending.includes(entry));
    for (const { request } of pending) request?.abort();
    lookup('controllerApp').hideProgress();
  }

  private get newPictures(): PictureEntry[] {
    return this.uploadPicturesInProgress.filter(({ status }) => status === 'new');
  }

  private sendNewPictures(): void {
    for (const entry of this.newPictures) if (!entry.uploadId || entry.uploadId === 'failed') this.send(entry);
  }

  private send(entry: PictureEntry): void {
    entry.uploadId = 'pending';
    entry.progress = undefined;
    uploadPicture(entry.selectImage, {
      url: 'tempPicture',
      paramsToSend: { ...this.postParams, id: entry.pictureId },
      fileUploadOptions: { setDisplayPic: false },
      callbackOnStartRequest: (request) => {
        entry.request = request;
      },
      callbackOnProgress: (_request, _params, progress) => {
        entry.progress = progress;
        this.showProgress();
      },
      callback: (success, answer) => {
        entry.request = undefined;
        entry.uploadId = (success && (answer as TemporaryPictureAnswer).temp_file) || 'error';
        this.isTold ||= answer.isTold === true;
        this.showProgress();
        this.fireEvent('change', entry);
        this.goOn();
      },
    });
  }

  /** One bar for all pictures that are on their way. */
  private showProgress(): void {
    const { newPictures } = this;
    const total = sum(newPictures.map(({ selectImage }) => selectImage.file?.size));
    const loaded = sum(newPictures.map(({ progress }) => progress?.loaded));
    const isPending = newPictures.some(({ uploadId }) => uploadId === 'pending');
    if (isPending && loaded < total) lookup('controllerApp').setProgress({ percentage: loaded / total });
    else lookup('controllerApp').hideProgress();
  }

  /** Ends the waiting, unless a picture is still on its way. */
  private goOn(): void {
    const { waiting, newPictures } = this;
    if (!waiting || newPictures.some(({ uploadId }) => uploadId === 'pending')) return;
    this.waiting = undefined;
    const failed = newPictures.filter(({ uploadId }) => uploadId === 'error');
    if (failed.length > 0) {
      for (const entry of failed) entry.uploadId = 'failed';
      this.fail(waiting);
      return;
    }
    const changed = this.uploadPicturesInProgress.filter(({ status }) => status !== 'saved');
    const changes = changed.map(({ picCode, uploadId, status }) => ({ picCode, reference: uploadId, status }));
    waiting.callback(
      changes,
      changes.filter(({ status }) => status === 'new'),
    );
  }

  private fail({ form, onFailure }: Waiting): void {
    if (form?.isLeft) {
      onFailure({ success: false, hasFailed: true });
      return;
    }
    if (!this.isTold) tellPicturesFailed();
    onFailure(NOT_SENT);
  }
}

function sum(values: (number | undefined)[]): number {
  return values.reduce<number>((total, value = 0) => total + value, 0);
}
