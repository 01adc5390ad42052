/*
 * Shows what others nearby offer or wish for, as a list and as a map over one store. A first
 * search, a typed text or a new position leads to send, and the answer that still counts fills the
 * store, from which list and markers are redrawn. The store outlives the screen and begins with an
 * invitation row, so a count above 1 means that something was found. Items or wishes are chosen
 * once per screen, from the local configuration, and the other kind opens the screen anew.
 */
import './public-search.css';
import filterIcon from '@phosphor-icons/core/assets/regular/funnel.svg?inline';
import mapIcon from '@phosphor-icons/core/assets/regular/map-trifold.svg?inline';
import listIcon from '@phosphor-icons/core/assets/regular/rows.svg?inline';
import wishIcon from '@phosphor-icons/core/assets/regular/shooting-star.svg?inline';
import itemIcon from '@phosphor-icons/core/assets/regular/squares-four.svg?inline';
import { slideLeft } from '../base/animation.ts';
import { Button } from '../base/button.ts';
import { CardPanel } from '../base/cards.ts';
import type { Code } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { BaseToolbar } from '../base/toolbar.ts';
import { openView, registerView } from '../base/views.ts';
import { CategoryChooser } from '../components/categories/category-chooser.ts';
import { getBounds } from '../components/map/geo.ts';
import { MapWidget } from '../components/map/map-widget.ts';
import { getMyPosition } from '../components/map/my-position.ts';
import { getWishPicture } from '../components/wish-picture.ts';
import { App, type LatLng } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { getDistanceFromLatLonInKm } from '../core/distance.ts';
import { PermissionHelper } from '../core/permissions.ts';
import type { FoundItem, SearchAnswer } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text, textMarkup } from '../core/texts.ts';
import { tellUnanswered } from '../core/unanswered.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { stores } from '../model/list-stores.ts';
import { Position } from '../model/location.ts';
import { createPreviewedItem } from '../model/previewed-item.ts';
import type { InvitationRow, ModelSearchedItems, SearchedItemsStore } from '../model/searched-items.ts';
import { isAnswered } from '../net/request.ts';
import { MENU } from '../shell/menu-entries.ts';
import { ViewFilter } from '../shell/view-filter.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { showItemToJoin } from './join-item.ts';
import { drawCard, getPicture } from './result-card.ts';

/**
 * Adds the screen to the shared map of views, so that its name is tied to ViewSearch when types
 * are checked. It has no effect at run time.
 */
declare module '../base/views.ts' {
  interface Views {
    panelSearch: ViewSearch;
  }
}

type Kind = 'item' | 'wish';
/**
 * These are also the names of the fields list and map, which this[card] reads, and the values
 * stored in the local configuration. Renaming one means changing all three.
 */
type Card = 'list' | 'map';

const ROWS_PER_PAGE = 25;
/** Kilometres from where somebody has searched. */
const NEAR = 0.5;
/** Somebody new reads the first hint before the device is asked for anything. */
const FIRST_SEARCH_DELAY = 2000;

/** What strangers nearby offer or wish for, as cards or on a map. The results stay for the next time. */
export class ViewSearch extends Panel {
  override hasMenuToolbar = true;
  override localConfigID = 'panelSearch';
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  override cls = 'publicSearch';
  /**
   * With declare the field only gets a type. An ordinary declaration could set it to undefined
   * during construction and wipe out what was there.
   */
  declare list: List<ModelSearchedItems>;
  /**
   * Missing until initComponentContent has run.
   */
  map!: MapWidget;

  /**
   * Settled in initComponent, before the store, the labels and the buttons that depend on it.
   */
  private kind: Kind = 'item';
  /**
   * Shared with later screens of the same kind, with its rows, its text and its filter.
   */
  private store!: SearchedItemsStore;
  /** Says why nothing is found nearby, and asks for the position. */
  private placeNotice!: Container;
  private bar!: Toolbar;
  /**
   * Optional, because a card can be chosen before the content is built.
   */
  private cards?: CardPanel;
  private buttons!: Record<'searchItems' | 'searchWish' | 'listFilter' | 'listButton' | 'mapButton', Button>;
  /**
   * True from the first answer on, even a failed one. Sending alone doesn't set it.
   */
  private hasSearched = false;
  /** Where the user was at the last search. */
  private searchedAt?: LatLng;
  /** Without that, the service may still know roughly where. */
  private isPlaceGuessed = false;
  /** The search whose answer counts. */
  private latest?: { searched: string };

  protected override initComponent(): void {
    super.initComponent();
    // Nothing stored, or anything but 'wish', means items.
    this.kind = this.getLocalConfig('barConfig')?.selection === 'wish' ? 'wish' : 'item';
    this.store = this.kind === 'wish' ? stores.searchedWishes : stores.searchedItems;
    const label = text(this.kind === 'wish' ? 'app.wishlist.newWish' : 'promo.list.public.new');
    const addButton = createBarButton('buttonPlus.png', label, () => this.onAddItemAction());
    this.bar = Toolbar.create({ right: [addButton] });
    this.addDocked(this.bar, this.createOptionBar());
    this.setTitle();
    sendEventTracking({ page: 'search', info: this.kind });
  }

  private createOptionBar(): BaseToolbar {
    // The buttons show just an icon, so the label goes to screen readers and into the tooltip.
    const create = (name: string, icon: string, label: string, handler: () => void): Button => {
      const button = Button.create({ baseCls: 'x-button', name, icon, iconMask: true, ariaLabel: label, handler });
      button.el.title = label;
      return button;
    };
    this.buttons = {
      searchItems: create('searchItems', itemIcon, text('items'), () => this.switchToItemList()),
      searchWish: create('searchWish', wishIcon, text('app.menu.wishlist'), () => this.switchToWishList()),
      listFilter: create('listFilter', filterIcon, text('filter'), () => this.showFilter()),
      listButton: create('listButton', listIcon, text('search.view.list'), () => this.switchToList()),
      mapButton: create('mapButton', mapIcon, text('search.view.map'), () => this.switchToMap()),
    };
    const { searchItems, searchWish, listFilter, listButton, mapButton } = this.buttons;
    // Without categories the filter button isn't shown, but it still exists, so markFilter needs
    // no check.
    const filter = MandantConfig.getConfigValue('hasCategories') ? [listFilter] : [];
    mark(searchItems, this.kind === 'item');
    mark(searchWish, this.kind === 'wish');
    return BaseToolbar.create({
      cls: 'searchOptions',
      dock: 'bottom',
      items: [searchItems, searchWish, ...filter, listButton, mapButton],
    });
  }

  override initComponentContent(): void {
    // Rows from an earlier screen stay. An empty store gets the invitation, so that the list isn't
    // bare while the first search runs.
    if (this.store.getTotalCount() === 0) this.store.loadFirstPage(this.createInvitation());
    this.list = this.createList();
    // The map neither hides its loading panel nor centres by itself. This screen does both, when
    // an answer or stored results are there.
    this.map = MapWidget.create({
      zoom: 12,
      autoHideLoading: false,
      positionPermissionAlert: false,
      autoCenterMap: false,
      listeners: { maprender: () => this.centerMap(), located: (position) => this.onLocated(position) },
    });
    // List or map is remembered separately for items and for wishes.
    const card = this.getLocalConfig(this.kind)?.searchSelection === 'map' ? 'map' : 'list';
    this.cards = CardPanel.create({ items: [this.list, this.map], activeItem: this[card] });
    this.add(this.cards);
    // Only marks the button. Nothing is stored, as nothing was chosen.
    this.activate(card);
    // The markers follow the store from here on. The call after it draws the rows that were there
    // before anybody listened.
    this.listenTo(this.store, 'datachanged', () => this.loadMapItems());
    this.loadMapItems();
    this.markFilter();
    super.initComponentContent();
  }

  private createPlaceNotice(): Container {
    const button = Button.create({
      text: text('search.position.allow'),
      ui: 'confirm',
      cls: 'kv-button-big',
      handler: () => {
        button.setLoading(true);
        // Stops the busy state when the attempt ends. A position that was found comes in through
        // the 'located' listener of the map, which may search again.
        this.map.centerMap(true).then(() => button.setLoading(false));
      },
    });
    const reason = Component.create({ html: text('search.position.missing') });
    // Hidden until showSearched finds a reason to show it.
    return Container.create({ cls: 'placeNotice', items: [reason, button], hidden: true });
  }

  private createList(): List<ModelSearchedItems> {
    // Has to exist before the list, which takes it as its top element.
    this.placeNotice = this.createPlaceNotice();
    const list = List.create<List<ModelSearchedItems>>({
      store: this.store,
      cls: 'ux-list resultList',
      topElement: this.placeNotice,
      emptyText: text('no.items.found'),
      deferEmptyText: false,
      itemTpl: drawCard,
      plugins: [new ListPagingPlugin({ showItems: ROWS_PER_PAGE })],
      hasSearchField: true,
      searchFieldConfig: {
        value: this.store.activeSearchValue ?? '',
        hideSearchBar: true,
        hasSearchButton: !App.config.deviceType.includes('phone'),
        disableButtonOnEmptyInput: false,
        // Goes through search, not send, so that a text which is already shown or on its way isn't
        // sent again.
        onInputFunction: (searched) => this.search(searched),
      },
    });
    list.addListener('itemtap', (_list, index) => this.onItemSelected(index));
    return list;
  }

  private createInvitation(): InvitationRow {
    const isWish = this.kind === 'wish';
    // NEW_ENTRY tells this row from a result: a tap on it opens the form for something new, and it
    // gets no marker.
    return {
      NEW_ENTRY: 1,
      category: -1,
      name: text(isWish ? 'app.wishlist.newWish' : 'promo.list.public.new'),
      info: text(isWish ? 'entry.option.share.wish' : 'entry.option.share.environment.title'),
      image: getImageUrl(isWish ? getWishPicture() : 'newItem_wish.png'),
    };
  }

  /** Above what is searched: what for. */
  setTitle(top = ''): void {
    this.bar.setTitle({ top, bottom: text(this.kind === 'wish' ? 'app.menu.wishlist' : 'search.items') });
  }

  // ------------------------------------------------------------------------------------------------ searching

  override onViewReady(): void {
    super.onViewReady();
    // The screen may become ready more than once, but the first search is for the first time.
    if (this.hasSearched) return;
    // The invitation alone makes 1, so only a higher count stands for results that can be shown
    // again without a request.
    if (this.store.getTotalCount() > 1) {
      this.showSearched();
      // No answer will come to take the loading panel away, so it is done here.
      this.map.hideLoadingPanel();
      return;
    }
    // Whoever has no stored decision about permissions counts as new and gets the delay.
    const isNew = Object.keys(PermissionHelper.getPermissions()).length === 0;
    this.later(isNew ? FIRST_SEARCH_DELAY : 0, () => this.searchFirst());
  }

  private searchFirst(): void {
    const callback = (position: Position | false): void => {
      // Finding the position can take a while. If the user has left, or has typed a search
      // meanwhile, the first search would only get in the way.
      if (this.isLeft || this.hasSearched || this.latest) return;
      // Without a position the search goes out all the same, and the service may answer with a
      // rough place.
      if (position) this.map.setLocation(position);
      this.searchAround();
    };
    getMyPosition({ report: true, callback });
  }

  /** Until now nobody knew what is near, or something else was. */
  private onLocated(position: Position): void {
    // Compares with the place of the last search, not with the last known one. Testing for
    // undefined keeps 0 a valid coordinate.
    const { lat, lng } = this.searchedAt ?? {};
    const isKnown = lat !== undefined && lng !== undefined;
    const isNear = isKnown && getDistanceFromLatLonInKm(lat, lng, position.lat(), position.lng()) < NEAR;
    // Within NEAR the results still fit, and only the notice is judged anew. From latitude 52 to
    // 48 they don't, so the same text is sent again. The new place is read from App.config by
    // send, so it has to be there by now.
    if (isNear) this.showSearched();
    else this.send(this.store.activeSearchValue ?? '');
  }

  /** What is near, whatever was searched for before. */
  private searchAround(): void {
    // Empties the field and sends directly, since search would skip a text that is the same as the
    // last one.
    this.list.setSearchFieldValue('');
    this.send('');
  }

  search(searched: string): void {
    // Compares with the search under way, or else with the last text that succeeded. If 'saw'
    // fails after '', the stored text is still '', so 'saw' can be sent again. While 'saw' is
    // waiting, it isn't sent twice.
    if (searched !== (this.latest?.searched ?? this.store.activeSearchValue)) this.send(searched);
  }

  private send(searched: string): void {
    // Nothing is sent until enough is shared. The invitation goes as well, so that the list shows
    // the reason instead of a row.
    if (this.mustShareFirst()) {
      this.list.emptyText = text('public.search.limit.info');
      this.store.removeAll();
      this.map.hideLoadingPanel();
      return;
    }
    // A new object for each search, compared by identity. Even two searches for the same text can
    // be told apart.
    const search = { searched };
    this.latest = search;
    // Kept as it was when asked, since the position may change before the answer comes.
    this.searchedAt = App.config.myPosition;
    const { lat: pLat, lng: pLng } = this.searchedAt ?? {};
    // Read now, because the answer sets hasSearched.
    const isFirst = !this.hasSearched;
    const onAnswer = (answer: SearchAnswer): void => {
      // Drops the answer if the user has left or a newer search has taken over. Otherwise a slow
      // answer could replace the results of the latest text.
      if (this.isLeft || this.latest !== search) return;
      // Cleared before the answer is used, so that search compares with the stored text again.
      this.latest = undefined;
      this.onAnswer(answer, searched, isFirst);
    };
    // The first search is announced in the title and leaves the screen usable. Later ones cover
    // the body while they wait.
    if (isFirst) this.setTitle(text('searching'));
    const refused = dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'search',
      params: { mode: this.kind, s: searched, pLat, pLng },
      wait: isFirst ? undefined : { target: this.body, text: text('searching') },
      callbackFunction: (answer) => onAnswer(answer as SearchAnswer),
    });
    // A request that is refused at once gets no answer.
    if (refused !== undefined) onAnswer({ success: false });
  }

  private onAnswer(answer: SearchAnswer, searched: string, isFirst: boolean): void {
    const { success, object, roughPosition } = answer;
    this.hasSearched = true;
    // Taken from each answer anew, so that a guess from an earlier search doesn't hide the notice.
    this.isPlaceGuessed = roughPosition !== undefined;
    if (roughPosition) this.map.setAlternativeLocation(new Position(roughPosition.lat, roughPosition.lng));
    if (success) {
      const rows = (object?.searchResults ?? []) as FoundItem[];
      // Set only on success. This is what lets a failed text be repeated.
      this.store.activeSearchValue = searched;
      // Replaces the rows, with the invitation in front again. The changed store also redraws the
      // markers.
      this.store.loadFirstPage(this.createInvitation(), rows, object?.hasMore);
      // A new search begins at the top. The first one leaves the list where the user may have
      // moved it.
      if (!isFirst) this.list.scroller.scrollTo({ y: 0 });
      // An empty map wouldn't explain itself, while the list has the notice. The switch is stored
      // like a choice of the user.
      if (rows.length === 0) this.switchToList();
      this.centerMap();
    } else {
      // The same text can be tried again.
      this.list.search?.forget();
      if (!isAnswered(answer)) tellUnanswered();
    }
    // Comes last, as it judges by the rows, by hasSearched and by isPlaceGuessed, which were set
    // before.
    this.showSearched();
    this.map.hideLoadingPanel();
  }

  private showSearched(): void {
    const { activeSearchValue } = this.store;
    const hasFound = this.store.getTotalCount() > 1;
    // With results it is enough that a place was known or guessed. Without results the place has
    // to be certain, as it may be the reason that nothing was found. Before the first answer
    // nothing is missed.
    const isMissed = this.hasSearched && !(hasFound ? (this.searchedAt ?? this.isPlaceGuessed) : this.isPlaceCertain());
    this.placeNotice.setVisible(isMissed);
    // Brings the notice into view, which stands above the rows.
    if (isMissed && !hasFound) this.list.scroller.scrollTo({ y: 0 });
    const key = hasFound ? 'search.resultText' : 'search.resultText.empty';
    // An empty text was no search for something, so there is nothing to name in the title.
    this.setTitle(activeSearchValue ? text(key, [activeSearchValue]) : '');
  }

  /** Without the permission, the place is where the user was last. */
  private isPlaceCertain(): boolean {
    return this.searchedAt !== undefined && PermissionHelper.handleLocationPermission({ alert: false });
  }

  /** Whoever searches has to offer something, too, where the service wants that. */
  private mustShareFirst(): boolean {
    const limit = App.config.publicSearchLimitPublicItems ?? 0;
    // With a limit of 1, nobody with 0 items of his own can search, but with 1 he can. A limit of
    // 0 stops nobody, and wishes are free of it.
    return this.kind === 'item' && limit > lookup('TreeStore').getMyItemsAdminCount(false, true);
  }

  // -------------------------------------------------------------------------------------------- list and map

  switchToList(): void {
    this.switchTo('list');
  }

  switchToMap(): void {
    this.switchTo('map');
  }

  private switchTo(card: Card): void {
    // The buttons are there first: the cards then open with the choice.
    this.cards?.setActiveItem(this[card]);
    // Marks the button even while there are no cards.
    this.activate(card);
    // Stored under the kind, where initComponentContent looks for it. A choice made before the
    // content is built takes effect that way.
    this.setLocalConfig('searchSelection', card, this.kind);
  }

  activate(card: Card): void {
    mark(this.buttons.listButton, card === 'list');
    mark(this.buttons.mapButton, card === 'map');
  }

  switchToItemList(): void {
    this.switchToKind('item');
  }

  switchToWishList(): void {
    this.switchToKind('wish');
  }

  private switchToKind(kind: Kind): void {
    if (kind === this.kind) return;
    // Has to be stored before the menu entry is opened, because the new screen reads its kind from
    // there.
    this.setLocalConfig('selection', kind, 'barConfig');
    lookup('viewport').onItemtap(MENU.search, true);
  }

  loadMapItems(): void {
    // Rows that give an empty array vanish from the result, so the invitation and results without
    // a place get no marker.
    const markers = this.store.records.flatMap(({ data }) => {
      const place = data.location?.object;
      if (data.NEW_ENTRY || !place) return [];
      const img = getPicture(data.picture, 'small');
      return [{ lat: place.itemLocationLat, lng: place.itemLocationLng, id: data.itemCode, label: data.name, img }];
    });
    // The id of a marker is the item code, by which the tap finds its row again.
    const click = (id?: Code): void => this.onMapClick(id);
    this.map.setMarkers({ markers, markerConfig: { additionalClasses: 'clickable', click } }, true);
  }

  /** Shows the user's place and the nearest result. */
  centerMap(): void {
    const { myPosition } = App.config;
    // Takes the first row that has a place, so the rows have to come with the nearest first. The
    // invitation has none and is passed over.
    const nearest = this.store.records.find(({ data }) => data.location?.object)?.data.location?.object;
    // With only one of the two places there is nothing to frame, and the map stays as it is.
    if (!myPosition || !nearest) return;
    const here = new Position(myPosition.lat, myPosition.lng);
    const there = new Position(Number(nearest.itemLocationLat), Number(nearest.itemLocationLng));
    // Until the map is drawn there is nothing to fit. The 'maprender' listener calls this method
    // again then.
    this.map.map?.fitBounds(getBounds([here, there]));
  }

  // -------------------------------------------------------------------------------------------------- results

  onMapClick(itemCode?: Code): void {
    // The codes in the store are strings, so a number from a marker is converted first.
    const index = this.store.records.findIndex(({ data }) => data.itemCode === String(itemCode));
    if (index >= 0) this.onItemSelected(index);
  }

  onItemSelected(index: number): void {
    const record = this.store.getAt(index);
    // The rows may have changed since the tap, and then the index can point at nothing.
    if (!record) return;
    this.setActiveElement(index, '', this.list.scroller);
    if (record.data.NEW_ENTRY) this.onAddItemAction();
    else this.showItem(record);
  }

  showItem(record: ModelSearchedItems): void {
    // An item the user already has in his tree opens as usual. Anything else is shown as a preview
    // that he can ask to join.
    const itemObject = lookup('TreeStore').getItem(record.data.itemCode);
    if (itemObject) openView('panelItem', { itemObject });
    else this.showItemPreview(record);
  }

  showItemPreview({ data }: ModelSearchedItems): void {
    this.list.getSelectionModel().deselectAll();
    showItemToJoin(createPreviewedItem(data as unknown as FoundItem), {
      marker: !data.isWish,
      closeText: text('back'),
    });
  }

  onAddItemAction(): void {
    // Stops here when the demo guard says so, before the selection changes or a form opens.
    if (checkDemo()) return;
    // Clears the active row. The plus button is in the title bar before the list exists, hence the
    // question mark.
    this.setActiveElement(null, '', this.list?.scroller);
    const name = this.kind === 'wish' ? 'shareWish' : 'shareEnvironment';
    lookup('controllerItemForm').newForm({ preDefined: { name }, anim: slideLeft, history: this.getHistory() });
  }

  // --------------------------------------------------------------------------------------------------- filter

  showFilter(): void {
    const chooser = CategoryChooser.create({
      id: 'CategorySelector',
      selectable: true,
      selected: this.store.localFilter.categories.map(Number),
      fieldset: true,
    });
    new ViewFilter({
      viewConfig: { items: [chooser], hasReset: true },
      listeners: {
        onFilterReset: () => chooser.deselectAll(),
        onFilterChange: () => this.onFilterChange(chooser),
      },
    });
  }

  onFilterChange(chooser: CategoryChooser): void {
    // Sorted by number, so that the same choice gives the same order however it was tapped. The
    // default sort would put 10 before 2.
    const chosen = [...chooser.getValue().keys()].sort((one, other) => one - other);
    this.setFilter(chosen.map(String));
  }

  setFilter(categories: string[]): void {
    // Arrays are compared as text: ['2', '10'] becomes '2,10'. An unchanged choice doesn't touch
    // the store.
    if (this.isLeft || String(categories) === String(this.store.localFilter.categories)) return;
    this.filterList(categories);
  }

  filterList(categories: string[]): void {
    // Filters in the store and sends no request. The button is marked afterwards, as it reads the
    // new choice.
    this.store.setCategories(categories);
    this.markFilter();
  }

  private markFilter(): void {
    mark(this.buttons.listFilter, this.store.localFilter.categories.length > 0);
  }

  // ----------------------------------------------------------------------------------------------------- hint

  override onViewActivated(): void {
    super.onViewActivated();
    // Whoever still has to share something reads that in the hint as well, since his search won't
    // be sent.
    const limit = this.mustShareFirst() ? ` ${text('app.demo.viewSearchItem1.limit.msg')}` : '';
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        instructionKey: 'viewSearchItem1',
        title: { text: textMarkup('app.demo.viewSearchItem1.title') },
        text: `${text('app.demo.viewSearchItem1.msg')}${limit}`,
      },
    });
  }
}

function mark(button: Button, isActive: boolean): void {
  // The class is for the eye, aria-pressed for screen readers. Both are set here so that they
  // can't differ.
  button.el.classList.toggle('active', isActive);
  button.el.ariaPressed = String(isActive);
}

// Runs when the module is loaded. Until then the name leads to no screen.
registerView('panelSearch', ViewSearch);
