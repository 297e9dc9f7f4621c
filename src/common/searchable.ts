/** A name, or what is typed to find it, without capitals and without the dot that tells the two Turkish letters "i" apart. */
export const searchable = (text: string): string => text.toLowerCase().replaceAll('\u0307', '').replaceAll('ı', 'i');
