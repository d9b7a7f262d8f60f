/** The code in a call's link, which names the call to its guest. */
export const isValidCallCode = (code: string): boolean => /^[A-Za-z0-9_-]{3,128}$/.test(code)
