/**
 * `team_service` has the chat groups with services beside their chat; teams and classes have them always. A notice's `id`
 * changes when it was cleared and written anew. `vote_opened` has whoever has seen that there is a vote.
 */
export const SCHEMA = `
CREATE TABLE IF NOT EXISTS team_service (
  group_id TEXT PRIMARY KEY REFERENCES team
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS team_notice (
  group_id TEXT PRIMARY KEY REFERENCES team,
  id TEXT NOT NULL,
  content TEXT NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS vote (
  id TEXT PRIMARY KEY,
  group_id TEXT NOT NULL REFERENCES team,
  creator_id TEXT NOT NULL REFERENCES account,
  question TEXT NOT NULL,
  answers TEXT NOT NULL,
  created INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS vote_group ON vote (group_id, created);

CREATE TABLE IF NOT EXISTS vote_answer (
  vote_id TEXT NOT NULL REFERENCES vote,
  user_id TEXT NOT NULL REFERENCES account,
  answer INTEGER NOT NULL,
  PRIMARY KEY (vote_id, user_id)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS vote_opened (
  vote_id TEXT NOT NULL REFERENCES vote,
  user_id TEXT NOT NULL REFERENCES account,
  PRIMARY KEY (vote_id, user_id)
) WITHOUT ROWID;
`;
