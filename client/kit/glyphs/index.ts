/** Glyphs of records, orders and invoices. */
export { default as HandshakeIcon } from './HandshakeIcon.vue'
export { default as IconEyeOutline } from './IconEyeOutline.vue'
export { default as ReceiptIcon } from './ReceiptIcon.vue'
