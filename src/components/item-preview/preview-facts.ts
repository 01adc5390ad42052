/*
 * Turns a PreviewConfig into the lines that a preview shows, without touching the screen.
 * listFacts fixes the order: people, then what concerns a wish, then prices, then visibility. The
 * helpers each return a list, which may be empty, so a preview can end up with no facts at all.
 */
import { writeAmount, writePrice } from '../../core/numbers.ts';
import { text } from '../../core/texts.ts';
import { getPricePerPerson } from '../../model/wish-price.ts';
import type { PreviewConfig } from './preview-config.ts';

/** A line of a preview. */
export interface Fact {
  /** File name of its sign. */
  icon: string;
  label: string;
  value: string;
}

const MONEY = 'Button_money.png';
const PEOPLE = 'Button_users_empty.png';
const LOCK = 'Button_lock.png';

export interface FactOptions {
  /** Also how many people share the item, for those who administer the service. */
  withPeople?: boolean;
  /** Also that only members see the item. */
  withVisibility?: boolean;
}

/** What is to be known about people, prices and visibility. */
export function listFacts(config: PreviewConfig, { withPeople, withVisibility = true }: FactOptions = {}): Fact[] {
  const { isWish, isPublic } = config;
  const facts: Fact[] = [];
  if (withPeople) facts.push(...listPeople(config));
  if (isWish) facts.push(...listPeople(config), ...listWishPrices(config));
  facts.push(...listPrices(config));
  // Compared with 0 exactly: a config that leaves isPublic out says nothing about visibility, and
  // neither does -1 or a radius.
  if (isPublic === 0 && withVisibility) {
    facts.push({ icon: LOCK, label: text('item.edit.visibility'), value: text('visibility.private.description') });
  }
  return facts;
}

function listPeople({ activeUsers, wishPersons }: PreviewConfig): Fact[] {
  return [
    { icon: PEOPLE, label: text('sharing.people'), value: String(activeUsers) },
    { icon: PEOPLE, label: text('wish.target'), value: String(wishPersons) },
  ];
}

/**
 * The defaults step in only for values that are left out; a 0 is passed on as it is.
 */
function listWishPrices({ currency, wishPrice = 0, wishPersons = 1 }: PreviewConfig): Fact[] {
  const share = getPricePerPerson(wishPrice, wishPersons);
  return [
    { icon: MONEY, label: text('wish.settings.price.label'), value: `${currency} ${writePrice(wishPrice)}` },
    { icon: MONEY, label: text('per.person'), value: `${currency} ${share}` },
  ];
}

function listPrices(config: PreviewConfig): Fact[] {
  const { pricePer, costsPerHour = 0, costsPerDistance = 0, isBooking24h, distanceUnit, currency } = config;
  const facts: Fact[] = [];
  // Prices may still be stored in an item that has them switched off; they are ignored here.
  if (!pricePer) return facts;
  if (costsPerHour !== 0) {
    // The number picks the label, 0 for the hour and 1 for the day. The price is kept by the hour,
    // so 2.5 gives 24 × 2.5 = 60 for a day.
    const [interval, price] = isBooking24h ? [1, 24 * costsPerHour] : [0, costsPerHour];
    const label = text(`item.form.price.interval.${interval}.label`);
    facts.push({ icon: MONEY, label, value: `${currency} ${writeAmount(price)}` });
  }
  // getPreviewConfig gives 0 here for an item without movement, which leaves the line out.
  if (costsPerDistance !== 0) {
    const label = text('item.edit.movement.valueMovementPer.title.short', [distanceUnit]);
    facts.push({ icon: MONEY, label, value: `${currency} ${writeAmount(costsPerDistance)}` });
  }
  return facts;
}
