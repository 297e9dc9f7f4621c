/** Everything that can be asked over a connection: by its name, the request and its answer. */
export type RequestTable<Names extends PropertyKey> = Record<Names, [request: unknown, answer: unknown]>;

export type ClientFrame = [id: number, name: string, request: unknown];
/** With `failure` the request was wrong or failed. */
export type AnswerFrame = [id: number, answer: unknown, failure?: string];
/** What the server says unasked. */
export type NoticeFrame = [id: 0, notice: unknown];
export type ServerFrame = AnswerFrame | NoticeFrame;
