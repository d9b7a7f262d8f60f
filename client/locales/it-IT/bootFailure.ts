/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'Questo browser non è supportato',
      description:
        'Aggiorna Chrome, Edge, Safari o Firefox all’ultima versione, oppure usa l’app per computer o telefono.',
    },
    failed: {
      title: 'Impossibile avviare l’app',
      description: 'Ricarica la pagina. Se il problema continua, controlla la rete o aggiorna l’app.',
    },
    reload: 'Ricarica',
  },
}
