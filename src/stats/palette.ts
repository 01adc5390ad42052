/** What charts with many parts go on with after their first colours. */
export const FURTHER_COLORS =
  '#dd4477 #66aa00 #b82e2e #316395 #994499 #22aa99 #aaaa11 #6633cc #e67300 #8b0707 #651067 #329262 #5574a6 #3b3eac #b77322 #16d620 #b91383 #f4359e #9c5935 #a9c413 #2a778d #668d1c #bea413 #0c5922 #743411'.split(
    ' ',
  );
