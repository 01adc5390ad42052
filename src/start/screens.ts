/*
 * Connects screen names to the dynamic imports that bring their code, so that a screen's module is
 * fetched apart from this one. Two tables hold the pairs, and while this module is evaluated, both
 * are handed row by row to the registry in `views.ts`. From then on a screen can be asked for by
 * name. `loadEverydayScreens` later walks through the first table alone and asks the registry for
 * one module after another, then has the pictures fetched. It relies on the registration above it,
 * since it passes names to `loadView` and not the import functions themselves.
 */
import { loadView, registerViewLoader, type ViewName } from '../base/views.ts';
import { loadEverydayPictures } from './pictures.ts';

/** Screens by name, and the module that registers them. */
type ScreenModules = [names: ViewName[], load: () => Promise<unknown>][];

/**
 * Loaded in idle time after the start, so that they open at once, also without a connection or after an update of the
 * service. What a form leads to is among them: nobody has to load the page anew while he fills it in.
 */
const everyday: ScreenModules = [
  [['panelItems'], () => import('../items/home-list.ts')],
  [['panelItem'], () => import('../items/item-panel.ts')],
  [['panelItemPreview'], () => import('../items/item-preview-screen.ts')],
  [['viewMessages'], () => import('../chat/message-board.ts')],
  [['panelMessagesList'], () => import('../chat/direct-chats.ts')],
  [['panelItemNotes'], () => import('../chat/notes/notes-list.ts')],
  [['panelItemNoteForm'], () => import('../chat/notes/note-form.ts')],
  [['viewItemNotesDetails'], () => import('../chat/notes/note-thread.ts')],
  [['panelOfflineItems'], () => import('../costs/offline-items.ts')],
  [['panelItemCosts', 'panelItemCostsSub'], () => import('../costs/costs-overview.ts')],
  [['panelItemCostsDetails'], () => import('../costs/person-costs.ts')],
  [['panelItemCostsFormInterval'], () => import('../costs/cost-form.ts')],
  [['panelItemBookings', 'panelItemBookingsSub'], () => import('../bookings/booked-hours.ts')],
  [['panelItemBookingsDetails'], () => import('../bookings/member-bookings.ts')],
  [['panelShare'], () => import('../bookings/bookings-list.ts')],
  [['panelCalendar'], () => import('../bookings/period-picker.ts')],
  [['formShare'], () => import('../bookings/booking-form.ts')],
  [['panelItemPosition', 'panelItemPositionSub'], () => import('../movement/item-position.ts')],
  [['panelItemMovementDetails'], () => import('../movement/member-movements.ts')],
  [['panelItemMovementForm'], () => import('../movement/movement-form.ts')],
  [
    ['panelViewServerUser', 'panelViewServerUserInvite', 'panelSheetServerUser', 'panelPopupServerUser'],
    () => import('../users/chooser-screens.ts'),
  ],
  [['panelItemList', 'panelUserList'], () => import('../users/item-list.ts')],
  [['panelSearchUserProfile'], () => import('../users/user-profile.ts')],
  [['panelSearch'], () => import('../market/public-search.ts')],
  [['panelPhoto'], () => import('../components/pictures/photo-viewer.ts')],
  [['panelSheetSelection'], () => import('../shell/row-selection.ts')],
  [['panelSheetGeneric', 'panelViewGeneric'], () => import('../shell/generic-view.ts')],
  [['panelSheetUserSelection'], () => import('../shell/user-selection.ts')],
  [['panelItemForm'], () => import('../itemform/item-form.ts')],
  [['panelItemFormTitle'], () => import('../itemform/item-title-page.ts')],
  [['panelNewItemForm1'], () => import('../itemform/new-item-form.ts')],
  [['panelNewItemForm2'], () => import('../itemform/new-item-modules.ts')],
  [
    ['panelSheetCategorySelection', 'panelViewCategorySelection'],
    () => import('../components/categories/category-selection.ts'),
  ],
  [['panelItemFormBookings'], () => import('../itemform/pages/bookings.ts')],
  [['panelItemFormCosts'], () => import('../itemform/pages/costs.ts')],
  [['panelItemFormLocation'], () => import('../itemform/pages/location.ts')],
  [['panelItemFormPublic'], () => import('../itemform/pages/visibility.ts')],
  [['panelItemFormLocked'], () => import('../itemform/pages/lock.ts')],
  [['panelItemFormNotes'], () => import('../itemform/pages/notes.ts')],
  [['panelItemSettings'], () => import('../itemform/pages/notices.ts')],
  [['panelPicture'], () => import('../components/pictures/item-picture-screen.ts')],
  [['panelPictureCrop'], () => import('../components/pictures/picture-crop.ts')],
  [['panelSheetPictureSelection'], () => import('../components/pictures/picture-selection.ts')],
  [['panelSheetCheckList', 'panelPopupCheckList'], () => import('../items/check-list-screens.ts')],
  [['panelAds'], () => import('../market/promotions/ads-view.ts')],
  [['panelProfile'], () => import('../account/settings.ts')],
  [['panelProfileAccount'], () => import('../account/account.ts')],
  [
    ['panelWelcomeWeb', 'panelAcLogin', 'panelPasswordReset', 'panelPasswordResetAppContainer'],
    () => import('../account/log-in-screen.ts'),
  ],
];

/** Loaded when they are first shown. */
const others: ScreenModules = [
  [['panelConfirmation', 'panelConfirmationAppContainer'], () => import('../account/confirmation.ts')],
  [['panelCreateProfile'], () => import('../account/create-profile.ts')],
  [['panelNotification', 'panelSubNotification'], () => import('../account/notifications.ts')],
  [['panelIntro1'], () => import('../account/introduction/introduction.ts')],
  [['panelAbout'], () => import('../account/about.ts')],
  [['panelChangelog'], () => import('../account/changelog.ts')],
  [['panelFeedback'], () => import('../account/feedback.ts')],
  [['panelSharingPerformance'], () => import('../stats/sharing-performance.ts')],
  [['panelSuperUser'], () => import('../superuser/super-user.ts')],
  [['panelDebug'], () => import('../superuser/debug.ts')],
  [['panelLog'], () => import('../superuser/log-view.ts')],
  [['panelKorvaltaOverview'], () => import('../superuser/service-overview.ts')],
  [['panelErrorStatistics'], () => import('../superuser/error-statistics.ts')],
  [['panelAppStatistics'], () => import('../superuser/app-statistics.ts')],
  [['panelAppActivity'], () => import('../superuser/app-activity.ts')],
  [['panelSharingActivity'], () => import('../superuser/sharing-activity.ts')],
  [['panelUserActivity'], () => import('../superuser/lists/user-activity.ts')],
  [['panelSearchUserActivity'], () => import('../superuser/lists/activity-log.ts')],
  [['panelActivity'], () => import('../superuser/lists/activity-details.ts')],
  [['panelItemActivity'], () => import('../superuser/lists/item-activity.ts')],
  [['panelItemApproval'], () => import('../superuser/lists/item-approval.ts')],
  [['panelLinking'], () => import('../superuser/lists/link-tracking.ts')],
  [['panelStatistics'], () => import('../stats/item-statistics.ts')],
  [['panelItemBookingStatistics'], () => import('../stats/item-booking-statistics.ts')],
  [['panelItemCostsStatistics'], () => import('../stats/item-costs-statistics.ts')],
  [['panelUserGroups'], () => import('../users/user-groups.ts')],
  [['panelUserGroupForm'], () => import('../users/user-group-form.ts')],
  [['panelItemUsers'], () => import('../users/item-users-grid.ts')],
  [['panelItemUsersForm'], () => import('../users/contact-invitations.ts')],
  [['panelItemUsersFormSingle'], () => import('../users/address-invitation.ts')],
  [['panelSearchUsers'], () => import('../users/search-users.ts')],
  [['panelNextEvents'], () => import('../bookings/next-events.ts')],
  [['panelSheetColorPicker'], () => import('../components/color-sheet.ts')],
  [['panelSheetMap', 'panelPopupMap'], () => import('../components/map/map-screens.ts')],
  [['panelPromotion'], () => import('../market/promotions/promotion-form.ts')],
  [['panelPromotionList'], () => import('../market/promotions/promotion-list.ts')],
  [['panelItemTracking'], () => import('../movement/trips/log-screen.ts')],
];

// Runs once, when this module is first imported, so that import has to come before a screen is
// asked for by name. Only the functions are handed over here; no `import()` starts yet. Names in
// one row share one function: `panelItemCosts` and `panelItemCostsSub` both lead to
// `costs-overview.ts`, which is evaluated once however often it is imported. For the registration
// it makes no difference which of the two tables a row stands in.
for (const [names, load] of [...everyday, ...others]) registerViewLoader(names, load);

/** One after another, whenever the page has nothing else to do. */
export function loadEverydayScreens(): void {
  // One name for each row is enough, because the module behind it is the same for the whole row:
  // of `['panelItemCosts', 'panelItemCostsSub']` only `panelItemCosts` is taken. Each row
  // therefore needs at least one name. An empty one would put undefined into the list, and
  // `loadNext` would take that for the end and leave out the rows after it. `map` makes a new
  // array, so taking names off it leaves `everyday` as it is.
  const names = everyday.map(([[name]]) => name as string);
  // Not every browser has `requestIdleCallback`. Read as a property of `globalThis`, a missing one
  // gives undefined, where the bare name would throw. The substitute can't tell whether the page
  // is idle; it only leaves a gap of 200 milliseconds before each task. No time limit is passed to
  // the real one, so a busy page may put the loading off for long.
  const whenIdle = globalThis.requestIdleCallback ?? ((task: () => void) => setTimeout(task, 200));
  // Each step plans the next one only after its own module has arrived or failed, so this chain
  // has at most one screen module under way. `loadNext` stands for both outcomes in `then`:
  // without the second, one failed import would end the chain and leave the remaining screens and
  // the pictures unloaded. The module or error it is called with is ignored.
  const loadNext = (): void => {
    // The name leaves the list before its load begins, so a failed one isn't tried again in this
    // chain. With two names left, the calls take the first, then the second, then get undefined,
    // and that third call turns to the pictures. Their `catch` is needed although single pictures
    // handle their own failures: the import of the picture table can be rejected too.
    const name = names.shift();
    // What can't be loaded now is asked for again when it is shown.
    if (name) whenIdle(() => loadView(name).then(loadNext, loadNext));
    else whenIdle(() => void loadEverydayPictures().catch(() => {}));
  };
  // Only plans the first load and returns, so the caller doesn't wait for any screen. The list
  // belongs to this one call: calling the function again would start a second chain from the first
  // row.
  loadNext();
}
