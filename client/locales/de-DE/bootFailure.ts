/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'Dieser Browser wird nicht unterstützt',
      description:
        'Aktualisieren Sie Chrome, Edge, Safari oder Firefox auf die neueste Version oder verwenden Sie die Desktop- oder Mobil-App.',
    },
    failed: {
      title: 'Die App konnte nicht gestartet werden',
      description:
        'Laden Sie die Seite neu. Hilft das nicht, prüfen Sie Ihre Internetverbindung oder aktualisieren Sie die App.',
    },
    reload: 'Neu laden',
  },
}
