/**
 * Labels the audio section of the settings, from devices to advanced options.
 */
export default {
  pip: 'Picture in Picture',
  devices: 'Audio devices',
  advanced: 'Advanced audio options',
  microphone: 'Microphone',
  virtualMic: 'Virtual microphone',
}
