/** The scheme of the addresses that open the phone app. */
export const APP_LINK_SCHEME = 'vavuzezi:'
