// steer.js ADDRESS FOLDER PHONE: a guest who shoots and prints from the phone alone: the second template, the first photo
// twice, two copies. Leaves a picture of each step in the folder, and result.jpg, the print as the phone has shown it.
const fs = require('fs');
const phones = require('./phones.js');
const [address, folder, name] = process.argv.slice(2);
const button = action => `[data-action=${action}]:not(:disabled)`;

phones.run(phones.onPhone(name, {isWeChat: true, rules: 'MAP * 127.0.0.1'}, async phone => {
    const {page} = phone;
    let step = 0;
    const picture = async what => {
        step++;
        await page.screenshot({path: `${folder}/phone-${String(step).padStart(2, '0')}-${what}.png`});
    };
    const there = selector => page.waitForSelector(selector, {visible: true, timeout: 120000});

    await page.goto(address);
    await there(button('start'));
    await picture('welcome');
    await phone.tap(button('start'));
    await there('.template:nth-child(2):not(:disabled)');
    await phone.untilPictures(2);
    await phone.tap('.template:nth-child(2)');
    await there('.template:nth-child(2).chosen');
    await picture('templates');
    await phone.tap(button('beginCapture'));
    await there(button('capture'));
    await there('.picture[src]');
    await picture('ready');
    await phone.tap(button('capture'));
    await there('.countdown:not([hidden])');
    await picture('countdown');

    let shots = 0;
    while (!await page.$(button('print'))) {
        if (!await page.$(button('confirm'))) {
            await phone.until((...selectors) => selectors.some(each => document.querySelector(each)), button('confirm'), button('print'));
            continue;
        }
        shots++;
        await there('.picture[src]');
        await picture('shot-' + shots);
        const action = shots === 1 ? 'retake' : 'confirm', last = await page.$eval('.message', line => line.innerText);
        await phone.tap(button(action));
        await phone.until((action, last) => !document.querySelector(action) || document.querySelector('.message').innerText !== last,
            button(action), last);
    }
    if (shots !== 3) throw Error(`${shots} photos instead of 3`);

    await there('.picture[src]');
    await phone.untilPictures(2); // the single photos
    const bytes = await page.evaluate(() => fetch(document.querySelector('.picture').src)
        .then(answer => answer.arrayBuffer()).then(buffer => Array.from(new Uint8Array(buffer))));
    fs.writeFileSync(folder + '/result.jpg', Buffer.from(bytes));
    await phone.tap('.more');
    await phone.until(() => document.querySelector('.copies b').innerText === '2');
    await there(button('print'));
    await picture('result');
    await phone.tap(button('print'));
    await there('.album:not([hidden])');
    await picture('printed');
    await page.goto(await page.$eval('.album', link => link.href));
    await phone.untilPictures(1);
    await picture('album');
}));
