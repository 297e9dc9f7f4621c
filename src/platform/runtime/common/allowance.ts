export interface Limits {
  messages: number;
  characters: number;
}

/** Keeps a guest's page from saying more in one second than those who listen can bear. */
export class Allowance {
  #end = 0;
  #said: Limits = { messages: 0, characters: 0 };

  constructor(private readonly most: Limits) {}

  /** False for a message that goes beyond it. */
  take(characters: number): boolean {
    const now = performance.now();
    if (now >= this.#end) {
      this.#end = now + 1000;
      this.#said = { messages: 0, characters: 0 };
    }
    const said = { messages: this.#said.messages + 1, characters: this.#said.characters + characters };
    if (said.messages > this.most.messages || said.characters > this.most.characters) return false;
    this.#said = said;
    return true;
  }
}
