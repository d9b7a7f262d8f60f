/** As the stores and the system's settings list the app, in every language. */
export const APP_NAME = 'Vavuze ZI'
