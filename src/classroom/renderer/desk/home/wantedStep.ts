import { shallowRef } from 'vue';

/** "verification" takes a tutor on trial to the full certification, "supplement" asks for what the service still needs. */
export type TutorStep = 'verification' | 'supplement';

/** What a tutor is to be asked for, until the classroom's home shows it. */
export const wantedStep = shallowRef<TutorStep>();
