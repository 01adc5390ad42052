/** Numbers as text: in a locale's own way, or grouped by given marks. Knows no settings. */
export interface NumberMarks {
  decimal: string;
  thousands: string;
}

const formats = new Map<string, Intl.NumberFormat>();

function numberFormat(locale: string, decimals: number): Intl.NumberFormat {
  const key = `${locale} ${decimals}`;
  let format = formats.get(key);
  if (!format) {
    format = new Intl.NumberFormat(locale, {
      minimumFractionDigits: decimals,
      maximumFractionDigits: decimals,
      numberingSystem: 'latn',
    });
    formats.set(key, format);
  }
  return format;
}

/** 42.5 km at 0.35 are 14.874999999999998 to the computer: rounded as it stands, a cent would be missing. */
const withoutNoise = (value: number): number => Number(value.toPrecision(15));

/** Fails with a RangeError for a locale that is none. */
export function writeNumberInLocale(value: number, decimals: number, locale: string): string {
  return numberFormat(locale, decimals).format(withoutNoise(value));
}

export function writeNumber(value: number, decimals: number, marks: NumberMarks): string {
  const [whole, fraction] = numberFormat('en-US', decimals)
    .format(Math.abs(withoutNoise(value)))
    .split('.');
  const sign = value < 0 ? '-' : '';
  return sign + (whole as string).replaceAll(',', marks.thousands) + (fraction ? marks.decimal + fraction : '');
}

/** "١٢" is "12": every script's digits stand in a row, from its zero on. */
export function toLatinDigits(written: string): string {
  return written.replace(/(?!\d)\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0) as number;
    let value = 0;
    while (/\p{Nd}/u.test(String.fromCodePoint(code - value - 1))) value++;
    return String(value % 10);
  });
}

/** What stands between the whole part and the decimals; a comma where no locale says otherwise. */
export function decimalMark(locale: string): string {
  if (!locale) return ',';
  try {
    return (
      numberFormat(locale, 1)
        .formatToParts(0.1)
        .find(({ type }) => type === 'decimal')?.value ?? ','
    );
  } catch {
    return ',';
  }
}
