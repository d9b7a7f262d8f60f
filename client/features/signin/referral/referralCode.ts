const REFERRAL_CODE_LENGTH = 8

/** Digits and capitals that can't be taken for one another. */
export const KOL_INVITE_CODE_PATTERN = /^[23456789ABCDEFGHJKLMNPQRSTUVWXYZ]{8}$/

export const cleanReferralCode = (text: string): string =>
  text.normalize('NFKC').toUpperCase().replace(/\s/g, '').slice(0, REFERRAL_CODE_LENGTH)
