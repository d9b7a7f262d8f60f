/** As the stores and the system's settings list the app, in every language. */
export { PRODUCT_NAME as APP_NAME } from '@shared/productName'
