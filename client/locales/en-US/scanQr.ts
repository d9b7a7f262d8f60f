/**
 * Words the scanner for room and call codes. The flashlight keys name the present state and their
 * texts the action, so flashlightOn reads "Turn off flashlight".
 */
export default {
  title: 'Scan',
  hint: 'Scan a Presentation mode room QR code or a Call mode QR code to join',
  flashlightOn: 'Turn off flashlight',
  flashlightOff: 'Turn on flashlight',
  cameraUnavailable: 'Camera unavailable. Check camera permission and try again',
}
