/**
 * Announces free time given at first login; a rewording must keep both slot names, {time} and
 * {date}.
 */
export default {
  firstLoginGiftReceived: 'You received {time} of free time, valid until {date}',
}
