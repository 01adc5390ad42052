/** The tree comes with the log-in: on a slow line a large one takes its time. */
export const LOG_IN_TIMEOUT = 300_000;
