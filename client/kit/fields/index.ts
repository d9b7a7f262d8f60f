/** Fields that hold many tags or a longer text, in one frame with their counter. */
export { default as FieldBox } from './FieldBox.vue'
export { default as FieldCount } from './FieldCount.vue'
export { pasteUngrouped } from './pasteUngrouped'
export { default as TagField } from './TagField.vue'
export { type FieldTag, TYPED_COMMA } from './tags'
export { useHeightDrag } from './useHeightDrag'
