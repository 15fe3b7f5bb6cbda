// @vitest-environment jsdom
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getBotSkills, getSkillsLibrary, setBotLibrarySkills } from './skillsLibrary';

const api = new EngineClient();

describe('skills', () => {
  it('separates the skills of a bot from those of the library', async () => {
    // The empty objects and the empty string have no usable name, so they have to vanish from the
    // results. 'l' has no `enabled` field and has to count as enabled.
    const body = {
      skills: [{ name: 'a', enabled: false }, {}],
      library: [{ name: 'l', everyBot: true }],
      assignedSkills: ['l', { name: 'm' }, '', {}],
    };
    stubFetch({ body });
    // 'm' arrives as an object and still has to come out as a plain name.
    expect(await getBotSkills(api, 'b')).toMatchObject({
      value: {
        skills: [{ name: 'a', enabled: false, source: 'bot', shared: false }],
        library: [{ name: 'l', enabled: true, source: 'library', shared: true }],
        assigned: ['l', 'm'],
      },
    });
    // This body has no `skills` field, so the list has to be taken from `library`.
    stubFetch({ body: { library: body.library } });
    expect(await getSkillsLibrary(api)).toMatchObject({ value: [{ name: 'l', everyBot: true }] });
  });

  it('saves the library skills of a bot without duplicates', async () => {
    const sent = stubFetch({});
    await setBotLibrarySkills(api, 'b', ['a', 'b', 'a']);
    // The repeated 'a' is dropped and the order of first appearance stays.
    expect(sent[0]).toMatchObject({ init: { method: 'PUT' }, body: { skills: ['a', 'b'] } });
  });
});
