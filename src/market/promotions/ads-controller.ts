/*
 * Carries out what the list, the form and the map ask for: saving a promotion, opening it for
 * editing or preview, changing its status and showing on a map where it was seen. Saving runs in a
 * fixed order: pictures first, then the record, then the values from the answer go back into the
 * same record. The controller keeps no state of its own; everything a call needs travels in its
 * options. Answers reach the caller through the callback it passed in.
 */
import type { Code } from '../../base/code.ts';
import { dispatch, register, registered } from '../../base/registry.ts';
import { openView } from '../../base/views.ts';
import { askToDeleteEntry } from '../../components/ask-first.ts';
import { createPlaceInfo, showDayRangeMap } from '../../components/map/day-range-map.ts';
import type { PlaceMarker } from '../../components/map/places-map.ts';
import type { TemporaryUploads } from '../../components/pictures/temporary-uploads.ts';
import { sendEntry, sentFromHere } from '../../components/send-entry.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { formatDate, parseDate } from '../../core/dates.ts';
import { checkDemo } from '../../core/demo-guard.ts';
import type { Answer, PromotionAnswer, PromotionShowing, PromotionStatus } from '../../core/protocol.ts';
import type { SendingForm } from '../../core/returned-text.ts';
import { text } from '../../core/texts.ts';
import { watchScreen } from '../../core/watch-screen.ts';
import { Position } from '../../model/location.ts';
import {
  AD,
  AdHelper,
  DELETED,
  type ModelPromotionList,
  PROMOTED_ITEM,
  type PromotionDetailsModel,
} from '../../model/promotion.ts';
import { type ClientAnswer, NOT_SENT } from '../../net/request.ts';
import { showProfile } from '../../shell/open-profile.ts';
import type { HistoryEntry } from '../../shell/view-request.ts';
import type { PromotionList } from './promotion-list.ts';
import { isExplained, requestPromotions } from './promotion-request.ts';
import { getModel } from './row-record.ts';

declare module '../../base/registry.ts' {
  interface Controllers {
    controllerAds: AdsController;
  }
}

type Row = ModelPromotionList['data'];
type Callback = (answer: Answer) => void;

interface SaveOptions {
  data: PromotionDetailsModel;
  /** Where the pictures of the form are on their way. */
  uploads: TemporaryUploads;
  /** The same until the promotion is saved: what is sent again isn't carried out twice. */
  insertId: string;
  /** The form that waits for the answer. */
  view: SendingForm;
  callback: (answer: ClientAnswer) => void;
}

interface Showing extends PromotionShowing {
  time: Date;
}

/** The list was asked for when the form was left, before the service had the promotion. */
function refreshList(): void {
  // Nothing happens without a viewport or while another screen is active.
  const screen = registered('viewport')?.getActiveView();
  if (screen?.viewName === 'panelPromotionList') (screen as PromotionList).search();
}

/** What can be done with promotions, from the list, the form and the map. */
class AdsController {
  /** Always calls back: with `success` false, too, when nothing could be sent. */
  save(options: SaveOptions): void {
    const { data, uploads, view, callback } = options;
    // The demo sends nothing, but the form waits for an answer, so it gets NOT_SENT before the
    // early return.
    if (checkDemo()) {
      callback(NOT_SENT);
      return;
    }
    // The record can go out only after its pictures, because _save reads the picture changes that
    // are written into it here. If an upload fails, the caller gets that failure and _save never
    // runs.
    uploads.waitForPictureUpload({
      callback: (changes) => {
        data.data.modifiedPictures = changes;
        this._save(options);
      },
      onFailure: callback,
      form: view,
    });
  }

  private _save(options: SaveOptions): void {
    const { data: record, insertId } = options;
    const { data } = record;
    // A missing position ends up as null for latitude and longitude. JSON.stringify keeps null but
    // drops undefined, so both fields are still part of what is sent.
    const position = data.position || undefined;
    // Pictures are listed only if changedFields names 'picture'; otherwise the list is empty,
    // whatever modifiedPictures holds.
    const promotion = {
      promoCode: data.promoCode,
      userCode: data.userCode,
      typeCode: AD,
      title: data.title,
      positionLat: position?.lat() ?? null,
      positionLng: position?.lng() ?? null,
      positionRadius: data.positionRadius,
      link: data.link,
      message: data.message,
      picture: data.changedFields?.includes('picture') ? data.modifiedPictures : [],
      status: data.status,
      changedFields: data.changedFields,
    };
    const params = { action: 'save', data: JSON.stringify(promotion), insertId };
    const callbackFunction = (answer: ClientAnswer): void => this.onSaved(answer, options);
    dispatch({ controller: 'controllerApp', action: 'send', url: 'promoData', params, callbackFunction });
  }

  /**
   * Ends a save. On success the record takes over the code and status from the answer and keeps
   * its own where the answer names none, so a new promotion gets to know its code. The callback
   * runs on failure too.
   */
  private onSaved(answer: ClientAnswer & PromotionAnswer, options: SaveOptions): void {
    const { data: record, view, callback } = options;
    if (answer.success) {
      const { promoCode = record.data.promoCode, status = record.data.status } = answer;
      record.set({ promoCode, status });
      // Comes after set, so that the two values just taken over are covered by the reset as well.
      record.resetState();
      if (view.isLeft) refreshList();
    }
    callback(answer);
  }

  editPromotion({ promoObject, superUser, history }: RowOptions & { superUser?: boolean }): void {
    openView('panelPromotion', { formValues: getModel(promoObject), superUser }, { showRendered: false, history });
  }

  /**
   * Every type other than AD is compiled as a promoted item. With preview set, the page can be
   * closed at once and sends no events.
   */
  showPreview({ promoObject, history }: RowOptions): void {
    const data = AdHelper.compileLink(
      promoObject.TYPE_CD === AD ? AD : PROMOTED_ITEM,
      getModel(promoObject),
      promoObject.REFERENCE,
    );
    openView('panelAds', { preview: true, data }, { history });
  }

  /** Deleting asks first. */
  changeStatus({ promoCode, status, callback }: StatusOptions): void {
    const params = { action: 'changeStatus', status, promoCode };
    // Wrapped in a function because a deletion runs it only after the user has agreed, while other
    // changes run it straight away.
    const change = (): void =>
      sendEntry({
        send: (callbackFunction) =>
          dispatch({ controller: 'controllerApp', action: 'send', url: 'promoData', params, callbackFunction }),
        isExplained,
        form: sentFromHere(text('promo.list.promo.title')),
        isDeletion: status === DELETED,
        // The caller gets the answer whether or not the change was carried out, and has to look at
        // its success itself.
        onEnd: (_isDone, answer) => callback?.(answer),
      });
    if (status === DELETED) askToDeleteEntry(change);
    else change();
  }

  /** Where and when a promotion was shown, or all of them. */
  showLocations({ superUser, promoCode }: { superUser?: boolean; promoCode?: Code }): void {
    const show = ({ success, locations = [] }: PromotionAnswer): void => {
      if (!success) return;
      // The times are parsed once here, so that the filter below can compare dates each time the
      // range changes.
      const showings = locations.map((showing) => ({ ...showing, time: parseDate(showing.SHOW_TIME)! }));
      // The map starts with the first entry in the order of the answer; nothing is sorted here. An
      // empty list gives undefined and leads to the message instead of a map.
      const [first] = showings;
      if (!first) {
        alert({ title: text('promo.list.reporting.title'), msg: text('no.data.text') });
        return;
      }
      showDayRangeMap({
        firstDay: first.time,
        markers: this._getMarkers(showings),
        // Both ends belong to the range: a showing at exactly the time of from or to gets its
        // marker.
        getMarkers: (from, to) => this._getMarkers(showings.filter(({ time }) => time >= from && time <= to)),
      });
    };
    requestPromotions({ action: 'locations', all: superUser ? 1 : 0, promoCode }, show, watchScreen());
  }

  /**
   * Turns showings into markers with a small table each. A showing without TAP_TIME reads "no",
   * and the row that leads to the user's profile is left out if USER_CD is undefined.
   */
  private _getMarkers(showings: Showing[]): PlaceMarker[] {
    return showings.map(({ LAT, LNG, TITLE, TAP_TIME, USER_CD, time }) => ({
      position: new Position(LAT, LNG),
      info: createPlaceInfo([
        { label: text('ad.title'), value: TITLE },
        { label: text('promo.map.shown'), value: formatDate(time, App.config.formatDateTime) },
        { label: text('promo.map.tapped'), value: text(TAP_TIME ? 'yes' : 'no') },
        ...(USER_CD === undefined
          ? []
          : [{ label: text('promo.map.user'), value: USER_CD, open: () => this._showUser(USER_CD) }]),
      ]),
    }));
  }

  _showUser(userObject: Code): void {
    showProfile(userObject);
  }
}

/**
 * The promotion as a row of the list, which getModel turns into the record that forms and previews
 * work with.
 */
interface RowOptions {
  promoObject: Row;
  history?: HistoryEntry;
}

interface StatusOptions {
  promoCode: Code;
  status: PromotionStatus;
  callback?: Callback;
}

// Callers reach this one instance by its name through the registry. As it has no fields, saves
// that overlap don't touch each other's options.
register('controllerAds', new AdsController());
