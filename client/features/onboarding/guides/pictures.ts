/** The guides' pictures are taken from the running client by `e2e/guidePictures`. */
export const guidePicture = (name: string): string => new URL(`./pictures/${name}.webp`, import.meta.url).href
