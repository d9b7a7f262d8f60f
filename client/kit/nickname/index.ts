/** The user's name with the dialog that changes it. */
export { default as ProfileNicknameButton } from './ProfileNicknameButton.vue'
