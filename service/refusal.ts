/** Ends a request with a result code other than 0. */
export class Refusal extends Error {
  readonly code: number;

  constructor(code: number, description = `Refused with code ${code}`) {
    super(description);
    this.code = code;
  }
}
