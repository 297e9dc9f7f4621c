/** Somebody as pages show them. */
export interface Person {
  id: string;
  /** Ready to be shown. */
  name: string;
  /** Its address; empty without one. */
  picture: string;
}
