'use strict';
// Shows the step that the booth's screen shows, and sends what is pressed here. Two phones and the screen may do so at once:
// the booth decides, and says why not.
(() => {
    const one = selector => document.querySelector(selector);
    const token = location.hash.slice(1);
    const labels = {
        start: '开始拍摄', beginCapture: '使用此模板', capture: '拍照', confirm: '就用这张', print: '打印', retake: '重拍',
        compare: '看原图', mirror: '镜像', changeTemplate: '换模板', retakeAll: '全部重拍', recompose: '重新合成', return: '返回',
    };
    const mains = ['start', 'beginCapture', 'capture', 'confirm', 'print']; // the one that leads on
    const loader = new PictureLoader(3);
    const buttons = {}; // made once each, so that no finger loses its button when the next state comes
    let state = {actions: []}, templates = [], known = '', templatesVersion = '';
    let heard = 0, asking = null, copies = 1, busy = '', answerEnd = 0, isEnded = !token;
    let own = null; // the group that this phone has followed, with its print

    async function ask(what, body, limit) {
        const stop = new AbortController(), timer = setTimeout(() => stop.abort(), limit);
        if (what === 'state') asking = stop;
        try {
            const answer = await fetch('/api/remote-booth/phone/' + what,
                {method: 'POST', body: JSON.stringify(Object.assign({token}, body)), signal: stop.signal});
            const found = await answer.json();
            if (answer.status === 410) end(found.error);
            if (!answer.ok) throw Object.assign(Error(found.error), {isRefusal: answer.status < 500});
            return found;
        } finally {
            clearTimeout(timer);
        }
    }

    // What is pressed.

    const newId = () => Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => ('0' + byte.toString(16)).slice(-2)).join('');

    function say(text, isGood) {
        const line = one('.answer');
        line.textContent = text;
        line.className = isGood ? 'answer' : 'answer bad';
        line.hidden = false;
        answerEnd = performance.now() + 5000;
    }

    async function press(action, more) {
        if (busy) return;
        const command = Object.assign({id: newId(), action, scope: state.scope}, more), end = performance.now() + 8000;
        const before = own;
        let isDone = false;
        busy = action;
        if (action === 'start') own = null;
        show();
        for (;;) {
            try {
                const answer = await ask('command', command, 13000);
                say(answer.message, answer.ok);
                isDone = answer.ok;
                break;
            } catch (problem) {
                if (problem.isRefusal || performance.now() > end) {
                    say(problem.isRefusal ? problem.message : '手机网络不通，请看现场屏幕', false);
                    break;
                }
                await after(500); // the same press again: the booth does it once
            }
        }
        busy = '';
        if (!isDone) own = before;
        show();
        return isDone;
    }

    function change(amount) {
        const wanted = Math.min(state.maxCopies || 1, Math.max(1, copies + amount));
        if (wanted !== copies) press('setCopies', {copies: wanted});
    }

    // What is shown.

    const offers = action => state.actions.includes(action);

    function button(action) {
        if (!buttons[action]) {
            const made = buttons[action] = document.createElement('button');
            made.dataset.action = action;
            made.onclick = () => press(action, action === 'print' ? {copies} : {});
        }
        return buttons[action];
    }

    function place(parent, elements) {
        elements.forEach((element, index) => {
            if (parent.children[index] !== element) parent.insertBefore(element, parent.children[index] || null);
        });
        while (parent.children.length > elements.length) parent.removeChild(parent.lastChild);
    }

    // Makes the cards anew only if what they show has changed.
    function fill(selector, items, make) {
        const parent = one(selector), text = JSON.stringify(items);
        parent.hidden = !items.length;
        if (parent.dataset.shown === text) return;
        parent.dataset.shown = text;
        place(parent, items.map(make));
    }

    function withPicture(card, address) {
        if (address) loader.add(card.querySelector('img'), address);
        return card;
    }

    function templateCard(template) {
        const card = withPicture(copyOf('template'), template.preview);
        card.dataset.id = template.id;
        card.querySelector('b').textContent = template.name;
        card.querySelector('small').textContent = [template.count + ' 张', template.group].filter(Boolean).join(' · ');
        card.onclick = () => press('selectTemplate', {templateId: template.id});
        return card;
    }

    function shotCard(photo) {
        const card = withPicture(copyOf('shot'), photo.preview), again = card.querySelector('.again');
        card.querySelector('img').alt = photo.name;
        again.hidden = !photo.canRetake;
        again.onclick = () => press('retakePhoto', {photoIndex: photo.index});
        return card;
    }

    function styleChoice(frame) {
        const card = copyOf('style'), choice = card.querySelector('select');
        card.querySelector('span').textContent = frame.name;
        [{id: 'follow', name: '跟随模板'}, {id: 'none', name: '不用特效'}].concat(frame.styles).forEach(style =>
            choice.add(new Option(style.name, style.id)));
        choice.value = frame.styleId;
        choice.onchange = async () => {
            const wish = Object.assign({styleId: choice.value}, frame.id && {frameId: frame.id});
            if (!await press('setAiStyle', wish)) choice.value = frame.styleId;
        };
        return card;
    }

    function showPicture(address) {
        const image = one('.picture');
        if (image.dataset.address === address) return;
        image.dataset.address = address;
        const next = new Image(); // the last picture stays until the next one is here
        next.onload = () => image.dataset.address === address && (image.src = address);
        if (address) next.src = address;
        else image.removeAttribute('src');
    }

    const uploads = {uploading: '照片正在传到相册…', failed: '照片暂时没有传到云端，请扫现场屏幕上的相册码'};

    function show() {
        const result = state.lastResult || state, actions = state.actions || [];
        const isWelcome = state.phase === 'welcome', isReached = heard > 0;
        one('header').classList.toggle('away', !isReached);
        if (isEnded) {
            one('h1').textContent = '遥控已结束';
        } else if (isReached) {
            one('h1').textContent = result.title || '';
            one('.message').textContent = result.message || '';
        }
        const pictured = ['ready', 'capturing', 'review', 'processing', 'result', 'error'].includes(state.phase) || state.lastResult;
        one('.stage').hidden = isEnded || !pictured;
        one('.stage').classList.toggle('alone', state.phase !== 'result');
        showPicture(result.preview || '');
        fill('.templates', state.phase === 'templates' ? templates : [], templateCard);
        for (const card of one('.templates').children) {
            card.classList.toggle('chosen', card.dataset.id === state.selectedTemplateId);
            card.disabled = !offers('selectTemplate');
        }
        fill('.photos', (state.photos || []).map(photo => Object.assign({canRetake: offers('retakePhoto')}, photo)), shotCard);
        const frames = offers('setAiStyle') ? state.frames : [], styles = state.styles;
        const all = frames.length > 1 && frames.every(frame => frame.styleId === frames[0].styleId) ? frames[0].styleId : '';
        fill('.styles', (frames.length > 1 ? [{name: 'AI 特效', styleId: all}] : []).concat(frames)
            .map(frame => Object.assign({styles}, frame)), styleChoice);
        one('.copies').hidden = !offers('setCopies');
        copies = state.copies || 1;
        one('.copies b').textContent = copies;
        one('.fewer').disabled = !!busy || copies <= 1;
        one('.more').disabled = !!busy || copies >= state.maxCopies;
        const told = [result.printMessage !== result.message && result.printMessage, uploads[result.uploadStatus]].filter(Boolean);
        one('.status').hidden = !told.length;
        one('.status').textContent = told.join(' · ');

        const album = result.albumUrl && /^https?:/.test(result.albumUrl) ? result.albumUrl : '';
        const main = album && isWelcome ? '' : mains.find(offers) || '';
        one('.album').hidden = !album || !!main;
        if (album) one('.album').href = album;
        const shown = isEnded ? [] : actions.filter(action => labels[action]);
        place(one('.others'), shown.filter(action => action !== main).map(button));
        const last = one('footer > button');
        if (last && last !== buttons[main]) last.remove();
        if (main && !isEnded && last !== buttons[main]) one('footer').appendChild(button(main));
        shown.forEach(action => {
            button(action).className = action === main ? 'main' : '';
            button(action).disabled = !!busy || !isReached;
        });
        tick();
    }

    // Between two states the phone counts by itself.
    function tick() {
        const passed = performance.now() - heard, left = (state.countdownRemainingMs || 0) - passed;
        one('.countdown').hidden = left <= 0;
        one('.countdown b').textContent = Math.ceil(left / 1000);
        const review = Math.ceil((state.reviewSeconds || 0) - passed / 1000);
        const leaving = Math.ceil((state.returnSeconds || 0) - passed / 1000);
        const texts = Object.assign({}, labels, {print: `打印 ${copies} 份`});
        if (review > 0) texts.confirm += ` (${review})`;
        if (leaving > 0) texts.return += ` (${leaving})`;
        if (state.showOriginal) texts.compare = '看成片';
        for (const action of Object.keys(buttons)) {
            const text = busy === action ? '请稍候…' : texts[action];
            if (buttons[action].textContent !== text) buttons[action].textContent = text;
        }
        if (performance.now() > answerEnd) one('.answer').hidden = true;
    }

    function away(text) {
        heard = 0;
        one('.message').textContent = text;
        show();
    }

    function end(text) {
        isEnded = true;
        state = {actions: []};
        away(text);
    }

    // Who has seen their print keeps it while others are at the booth, until they begin anew or take it again. Nobody sees
    // that of a group that they haven't followed.
    function withOwnPrint(news) {
        if (own && own.print && own.group !== news.group) {
            const album = (news.earlierAlbums || []).filter(each => each.group === own.group).pop();
            own.print = Object.assign({}, own.print, album); // it may get there when they have gone
            const here = news.phase === 'welcome' ? news : {phase: 'welcome', actions: []};
            return Object.assign({}, here, {lastResult: own.print});
        }
        if (!['welcome', 'unavailable'].includes(news.phase))
            own = {group: news.group, print: news.phase === 'result' ? news : null};
        else if (!own || own.group !== news.group)
            news.lastResult = null;
        else if (news.lastResult)
            own.print = news.lastResult;
        return news;
    }

    async function follow() {
        while (!isEnded) {
            try {
                const news = await ask('state', {known, templates: templatesVersion}, 25000);
                known = news.known;
                if (news.templates) templates = news.templates;
                templatesVersion = news.templatesVersion || templatesVersion;
                state = withOwnPrint(Object.assign({actions: []}, news.state));
                if (news.isReached) {
                    heard = performance.now();
                    show();
                } else {
                    away('现场暂时连不上，恢复后会自动继续。也可以直接在现场屏幕上操作');
                }
            } catch (problem) {
                if (isEnded) break;
                if (!document.hidden && asking) away('手机网络不通，恢复后会自动继续');
                known = '';
                await after(problem.name === 'AbortError' ? 0 : 1000);
            }
        }
    }

    // After a locked screen or a change of network, what is asked may never be answered.
    function askAgain() {
        known = '';
        if (!asking || document.hidden) return;
        asking.abort();
        asking = null;
    }

    one('.fewer').onclick = () => change(-1);
    one('.more').onclick = () => change(1);
    document.addEventListener('visibilitychange', askAgain);
    window.addEventListener('online', askAgain);
    setInterval(tick, 100);
    if (isEnded) end('请扫描现场屏幕上的二维码');
    follow();
})();
