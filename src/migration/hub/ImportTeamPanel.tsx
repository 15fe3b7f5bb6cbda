/*
 * Shows the folders, rooms and delegations between the imported agents and asks what to do about
 * teammates that weren't imported. Each choice goes to React state and to the browser's storage at
 * once, under the scope and the migration id. The save button then sends the graph, the bots and
 * the choices together, and the message tells whether the team was stored by the engine or only in
 * this browser. Members are referred to by their source ids throughout, and names are looked up on
 * render.
 */
import { ArrowRight, Folder, MessagesSquare } from 'lucide-react';
import { useState } from 'react';
import { botsForAgents, type TeamGraph, teamNoteName } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import { postTeamGraph } from '../service/migrationRequests';
import type { CreatedBot, ReviewAgent } from '../service/types';
import { Chip } from './Chip';
import { importErrorText } from './importErrorText';
import {
  findMissingBots,
  type MissingBot,
  readTeamChoices,
  saveTeamChoices,
  type TeamChoices,
} from './teamChoices';
import './ImportTeamPanel.css';

const MAX_PLACES = 3;

/**
 * `text` labels the button and `chosen` is the status shown after the click. `as const` keeps the
 * ids as literals, from which `Choice` is derived.
 */
const choices = [
  { id: 'later', text: 'mig.w2_missing_later', chosen: 'mig.w2_missing_later_on' },
  { id: 'skip', text: 'mig.w2_missing_skip', chosen: 'mig.w2_missing_skip_on' },
] as const;
type Choice = (typeof choices)[number]['id'];

interface MissingTeammateProps {
  bot: MissingBot;
  choice: Choice | undefined;
  onChoose: (choice: Choice) => void;
}

function MissingTeammate({ bot, choice, onChoose }: MissingTeammateProps) {
  const { t } = useI18n();
  const places = bot.places.slice(0, MAX_PLACES).join(', ');
  // Undefined until the user has chosen, so neither button is pressed and no status appears at
  // first.
  const chosen = choices.find(({ id }) => id === choice);
  return (
    <div className="seq83-missing" data-seq83-missing={bot.id}>
      <p>{t('mig.w2_missing_bot', { value0: bot.name })}</p>
      {places && <small>{t('mig.w2_missing_where', { value0: places })}</small>}
      {chosen && <small role="status">{t(chosen.chosen)}</small>}
      <div>
        {choices.map(({ id, text }) => (
          <Button key={id} size="sm" aria-pressed={id === choice} onClick={() => onChoose(id)}>
            {t(text)}
          </Button>
        ))}
      </div>
    </div>
  );
}

interface ImportTeamPanelProps {
  graph: TeamGraph;
  agents: ReviewAgent[];
  bots: CreatedBot[];
  scope: string;
  migrationId: string;
}

/**
 * Shows how the imported agents worked together. If a teammate was not imported, the user chooses
 * whether to import it later.
 */
export function ImportTeamPanel({ graph, agents, bots, scope, migrationId }: ImportTeamPanelProps) {
  const { t } = useI18n();
  // `importErrorText` turns a failed request into the text shown next to the save button.
  const { running, run, error } = useAction(importErrorText);
  // The initializer reads the storage only on mount, so the panel starts with the choices from an
  // earlier visit. Inside the component this name hides the list of options above and means the
  // choices by missing id.
  const [choices, setChoices] = useState<TeamChoices>(() => readTeamChoices(scope, migrationId));
  // A translation key for the last outcome, or `null` when nothing has been saved since the last
  // choice.
  const [saved, setSaved] = useState<string | null>(null);
  const { folders, rooms, delegations, unresolved_links: links } = graph;
  const missing = findMissingBots(graph);
  const botsByAgent = botsForAgents(agents, bots);

  // Prefers the name of the created bot, then the agent's name in the export, then the name in the
  // note of an unresolved link, and last the bare id. With the note "Gus · Office" and no such
  // agent, the id `gus` shows as "Gus".
  const getName = (id: string) =>
    botsByAgent.get(id)?.name ??
    agents.find((agent) => agent.source_agent_id === id)?.name ??
    teamNoteName(links.find((link) => link.missing_source_id === id)?.note ?? id);
  const renderChip = (id: string) => {
    // An agent of the import counts as present even if no bot was created for it. Only a member
    // that is in neither list gets the muted look.
    const isHere = botsByAgent.has(id) || agents.some((agent) => agent.source_agent_id === id);
    return (
      <Chip key={id} look={isHere ? 'plain' : 'muted'}>
        {getName(id)}
      </Chip>
    );
  };
  const choose = (id: string, choice: 'later' | 'skip') => {
    // One object serves both the state and the storage. `choices` itself still has the old value
    // in this call, so storing it would lose the click.
    const next = { ...choices, [id]: choice };
    setChoices(next);
    saveTeamChoices(scope, migrationId, next);
    // The earlier message no longer covers the new choice, so it disappears until the user saves
    // again.
    setSaved(null);
  };
  const save = () =>
    run('save', async () => {
      // `bots` lets the receiver map the source ids in the graph to what was created.
      const team = { migration_id: migrationId, team_graph: graph, bots, choices };
      // An empty result means that the engine didn't take the team, which isn't an error here. If
      // the call rejects, the lines below are skipped and `run` provides the error, but the
      // choices were already stored on each click.
      const response = await postTeamGraph(team);
      saveTeamChoices(scope, migrationId, choices);
      setSaved(response ? 'mig.w2_team_saved' : 'mig.w2_team_saved_local');
    });

  // Used twice: for the sentence in the header and, with the number of missing teammates, for the
  // data attribute. Two folders, one room, no delegation and one missing teammate give `2/1/0/1`.
  const counts = [folders, rooms, delegations].map((list) => list.length);
  // The list always has three entries; the defaults only matter to a type checker that treats an
  // array element as possibly undefined.
  const [value0 = 0, value1 = 0, value2 = 0] = counts;
  return (
    <section
      className="seq83-panel seq83-team"
      data-seq83-team={[...counts, missing.length].join('/')}
    >
      <header>
        <h3>{t('mig.w2_team_title')}</h3>
        <p>{t('mig.w2_team_sub', { value0, value1, value2 })}</p>
      </header>
      <ul className="seq83-team__lines">
        {folders.map((folder) => (
          <li key={`folder ${folder.source_id}`}>
            <Folder aria-hidden="true" />
            <strong>{folder.name}</strong>
            {folder.member_source_agent_ids.map(renderChip)}
          </li>
        ))}
        {rooms.map((room) => (
          <li key={`room ${room.source_id}`}>
            <MessagesSquare aria-hidden="true" />
            <strong>{room.name}</strong>
            {room.member_source_agent_ids.map(renderChip)}
            {room.default_responder_source_id && (
              <small>
                {t('mig.w2_room_answers', { value0: getName(room.default_responder_source_id) })}
              </small>
            )}
          </li>
        ))}
        {delegations.map(({ from_source_agent_id: from, to_source_agent_id: to, label }) => (
          <li key={`${from} ${to}`}>
            {renderChip(from)}
            <ArrowRight aria-hidden="true" />
            {renderChip(to)}
            {label && <small>{label}</small>}
          </li>
        ))}
      </ul>
      {missing.map((bot) => (
        <MissingTeammate
          key={bot.id}
          bot={bot}
          choice={choices[bot.id]}
          onChoose={(choice) => choose(bot.id, choice)}
        />
      ))}
      <div className="seq83-team__save">
        <Button disabled={running !== null} onClick={save}>
          {t(running ? 'mig.w2_team_saving' : 'mig.w2_team_save')}
        </Button>
        {saved && <span role="status">{t(saved)}</span>}
        {error && <span role="alert">{error}</span>}
      </div>
    </section>
  );
}
