/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'このブラウザには対応していません',
      description:
        'Chrome、Edge、Safari、Firefox のいずれかを最新版にするか、デスクトップアプリまたはモバイルアプリをご利用ください。',
    },
    failed: {
      title: 'アプリを起動できませんでした',
      description:
        'ページを再読み込みしてください。解決しない場合は、ネットワークを確認するか、アプリをアップデートしてください。',
    },
    reload: '再読み込み',
  },
}
