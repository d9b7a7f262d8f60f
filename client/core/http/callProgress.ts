export interface LoadingOverlay {
  close(): void
}

/** What must end with a call, whichever way it ends. */
export class CallProgress {
  private overlay: LoadingOverlay | null = null

  cover(open: () => LoadingOverlay): void {
    this.overlay ??= open()
  }

  uncover(): void {
    this.overlay?.close()
    this.overlay = null
  }
}
