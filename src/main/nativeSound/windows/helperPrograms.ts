export const LOOPBACK_HELPER = 'rovuze-win-process-loopback-helper.exe'
export const VIRTUAL_MIC_HELPER = 'rovuze-win-virtual-mic-helper.exe'
