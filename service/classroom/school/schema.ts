/**
 * Ids are digits in text; times are milliseconds since 1970. A class is its chat group: name, members and creator are
 * the group's own. A course without a class is open to everybody. `lesson_live` has the lessons that were begun,
 * `attendance` whoever has been in a lesson, its tutor too, and `sign_in` the times at which a tutor asked who is there.
 * `class_number` has the classes by whose number people can be let in, `class_tutor` those who lead a class with its creator.
 * `application` says since when a tutor's trial or the review of their application goes on, `verified_person` who has
 * proved their identity, `complaint` who has reported which lesson, and `recording` of which lessons there is, or will be, a video.
 */
export const SCHEMA = `
CREATE TABLE IF NOT EXISTS tutor (
  user_id TEXT PRIMARY KEY REFERENCES account,
  approve_status INTEGER NOT NULL,
  trial_status INTEGER NOT NULL,
  enable_status INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS application (
  user_id TEXT PRIMARY KEY REFERENCES account,
  sent_at INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS verified_person (
  user_id TEXT PRIMARY KEY REFERENCES account
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS class (
  id TEXT PRIMARY KEY,
  group_id TEXT NOT NULL UNIQUE REFERENCES team
);

CREATE TRIGGER IF NOT EXISTS class_disbanded AFTER UPDATE OF dismissed ON team WHEN new.dismissed
BEGIN DELETE FROM class WHERE group_id = new.id; END;

CREATE TABLE IF NOT EXISTS class_number (
  class_id TEXT PRIMARY KEY REFERENCES class ON DELETE CASCADE,
  display_id TEXT NOT NULL UNIQUE
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS class_tutor (
  class_id TEXT NOT NULL REFERENCES class ON DELETE CASCADE,
  user_id TEXT NOT NULL REFERENCES account,
  PRIMARY KEY (class_id, user_id)
) WITHOUT ROWID;
CREATE TRIGGER IF NOT EXISTS class_tutor_gone AFTER UPDATE OF gone ON member WHEN new.gone
BEGIN DELETE FROM class_tutor WHERE user_id = new.user_id AND class_id IN (SELECT id FROM class WHERE group_id = new.group_id); END;

CREATE TABLE IF NOT EXISTS course (
  id TEXT PRIMARY KEY,
  display_id TEXT NOT NULL UNIQUE,
  name TEXT NOT NULL,
  creator_id TEXT NOT NULL REFERENCES account,
  class_id TEXT REFERENCES class ON DELETE CASCADE,
  start_time INTEGER NOT NULL,
  last_day INTEGER NOT NULL,
  ready_made INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS course_creator ON course (creator_id);
CREATE INDEX IF NOT EXISTS course_class ON course (class_id);

CREATE TABLE IF NOT EXISTS draft (
  id TEXT PRIMARY KEY,
  owner_id TEXT NOT NULL REFERENCES account,
  changed_at INTEGER NOT NULL,
  content TEXT NOT NULL,
  course_id TEXT REFERENCES course ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS draft_owner ON draft (owner_id, changed_at);
CREATE INDEX IF NOT EXISTS draft_course ON draft (course_id);

CREATE TABLE IF NOT EXISTS lesson (
  id TEXT PRIMARY KEY,
  course_id TEXT NOT NULL REFERENCES course ON DELETE CASCADE,
  name TEXT NOT NULL,
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL,
  is_recorded INTEGER NOT NULL,
  room_id TEXT NOT NULL UNIQUE
);
CREATE INDEX IF NOT EXISTS lesson_course ON lesson (course_id, start_time);

CREATE TABLE IF NOT EXISTS lesson_live (
  lesson_id TEXT PRIMARY KEY REFERENCES lesson ON DELETE CASCADE,
  status INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS lesson_held (
  lesson_id TEXT PRIMARY KEY REFERENCES lesson ON DELETE CASCADE,
  start_time INTEGER NOT NULL,
  end_time INTEGER
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS attendance (
  lesson_id TEXT NOT NULL REFERENCES lesson ON DELETE CASCADE,
  user_id TEXT NOT NULL REFERENCES account,
  PRIMARY KEY (lesson_id, user_id)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS complaint (
  user_id TEXT NOT NULL REFERENCES account,
  lesson_id TEXT NOT NULL REFERENCES lesson ON DELETE CASCADE,
  time INTEGER NOT NULL,
  PRIMARY KEY (user_id, lesson_id)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS recording (
  lesson_id TEXT PRIMARY KEY REFERENCES lesson ON DELETE CASCADE,
  file_id TEXT NOT NULL UNIQUE,
  status INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS sign_in (
  id TEXT PRIMARY KEY,
  lesson_id TEXT NOT NULL REFERENCES lesson ON DELETE CASCADE,
  start_time INTEGER NOT NULL,
  finish_time INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS sign_in_lesson ON sign_in (lesson_id, start_time);

CREATE TABLE IF NOT EXISTS sign_in_answer (
  sign_in_id TEXT NOT NULL REFERENCES sign_in ON DELETE CASCADE,
  user_id TEXT NOT NULL REFERENCES account,
  time INTEGER,
  PRIMARY KEY (sign_in_id, user_id)
) WITHOUT ROWID;
`;
