import './currency-sheet.css';
import type { Code } from '../base/code.ts';
import { openView } from '../base/views.ts';
import { AppCodes, type ExchangeOption, isCurrencyCode, writeRate } from '../core/codes.ts';
import { formatMoney } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { NumberField } from '../toolkit/number-field.ts';
import type { SelectionModel } from '../toolkit/selection-model.ts';

export interface CurrencySheetOptions {
  title?: string;
  /** The chosen currency. */
  selected?: Code;
  /** false: there is no row for "no currency". */
  defaultNoInfo?: boolean;
  /** Asks for a rate too: that of a currency, or one that is typed. */
  exchangeVisible?: boolean;
  /** The currency that the rates lead to. */
  exchangeCurrency?: Code;
  /** A rate that was typed before. */
  exchangeValue?: number | string;
  /**
   * Hears the choice when the sheet is accepted: a currency and its rate, or a typed rate as text and as number. Both
   * are missing when nothing was chosen.
   */
  callback?: (choice?: Code, rate?: number) => void;
}

/** Lets the user choose a currency. */
export function getCurrencyFromList(options: CurrencySheetOptions): void {
  const rateField = options.exchangeVisible ? createRateField(options.exchangeValue) : undefined;
  const viewConfig = {
    title: options.title || text('item.edit.currency'),
    items: getRows(options),
    mapping: { title: 'symbol', info: 'text', id: 'value' },
    selectedItem: getFirstChoice(options),
    listCentered: false,
    returnModel: false,
    hasSearchField: true,
    searchFieldConfig: { searchBarFixed: true, indexLimit: 20, value: '', fireOnChange: true },
    topElsFixed: rateField && [rateField],
    onListSelectionChanged: rateField && connectRate(rateField),
    callback: ([row]: ExchangeOption[]) => options.callback?.(...readChoice(row, rateField?.getValue())),
  };
  openView('panelSheetSelection', viewConfig);
}

/** An amount without another currency has the one that the rates lead to. */
function getFirstChoice({ selected, exchangeValue, exchangeCurrency }: CurrencySheetOptions): number | undefined {
  const chosen = selected ?? (exchangeValue === undefined ? exchangeCurrency : undefined);
  return isCurrencyCode(chosen) ? Number(chosen) : undefined;
}

function getRows(options: CurrencySheetOptions): object[] {
  const rows = listCurrencies(options);
  // The usual ones stand first, and once more among all.
  const values = rows.map(({ value }) => value);
  const lastUsual = values.findLastIndex((value, index) => values.indexOf(value, index + 1) > 0);
  return rows.map((row, index) => (index === lastUsual ? { ...row, endsPart: true } : row));
}

function listCurrencies({ defaultNoInfo, exchangeVisible, exchangeCurrency }: CurrencySheetOptions): ExchangeOption[] {
  const options = { withNoInfo: defaultNoInfo, withExchange: exchangeVisible };
  if (exchangeCurrency === undefined) return AppCodes.getCurrencyList(options);
  return AppCodes.getExchangeList(exchangeCurrency, options).map((row) =>
    row.exchange && row.topRight ? { ...row, topRight: showRate(row.exchange) } : row,
  );
}

/** As the user writes numbers. */
export function showRate(rate: number | string): string {
  return formatMoney(rate, 6, '.', ',');
}

function createRateField(value?: number | string): NumberField {
  return NumberField.create({ cls: 'ux-input-topEl exchangeRate', placeHolder: text('exchangeRate'), value });
}

/** The field shows the rate of the chosen currency. A typed rate stands for itself: then no currency is chosen. */
function connectRate(rateField: NumberField): (model: SelectionModel, sheet: unknown, isFirst?: boolean) => void {
  let shown = rateField.getValue();
  return (model, _sheet, isFirst) => {
    if (isFirst) {
      const onTyped = (): void => {
        if (rateField.getValue() === shown) return;
        shown = rateField.getValue();
        model.deselectAll();
      };
      rateField.addListener({ keyup: onTyped, change: onTyped });
      return;
    }
    const [record] = model.getSelectedRecords();
    if (!record) return;
    const { exchange } = record.data as Partial<ExchangeOption>;
    rateField.setValue(exchange ? writeRate(exchange) : undefined);
    shown = rateField.getValue();
  };
}

function readChoice(row?: ExchangeOption, typed = 0): [choice?: Code, rate?: number] {
  if (row) return [row.value, row.exchange ?? undefined];
  return typed > 0 ? [writeRate(typed), typed] : [];
}
