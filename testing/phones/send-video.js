// send-video.js ADDRESS FILE NAME: chooses the file on the page behind a table's code, sends it as a blessing, and plays it
// from the guests' wall. Leaves pictures whose names begin with NAME. All names lead to this machine.
const phones = require('./phones.js');
const [address, file, name] = process.argv.slice(2);

phones.run(phones.onPhone('new', {rules: 'MAP * 127.0.0.1'}, async phone => {
    const {page} = phone, picture = what => page.screenshot({path: `${name}-${what}.png`});
    await page.goto(address);
    await picture('page');
    await page.type('.name', '李阿姨');
    await (await page.$('.files')).uploadFile(file);
    await phone.until(() => document.querySelector('.review video').videoWidth > 0);
    await picture('review');
    await phone.tap('.send');
    await page.waitForSelector('.done', {visible: true, timeout: 60000});
    await Promise.all([page.waitForNavigation(), phone.tap('.wall')]);
    await picture('wall');
    await Promise.all([page.waitForNavigation(), phone.tap('.video')]);
    await phone.plays('video');
    await picture('video');
}));
